#include "picturefiles/own_formats.h"

PictureRows::PictureRows(int width, int height)
    : width_(width),
      factor_(std::max(1, int(std::ceil(std::sqrt(double(width) * height / mostPixels))))),
      height_(height),
      pixels_((width + factor_ - 1) / factor_, (height + factor_ - 1) / factor_),
      sums_(factor_ > 1 ? size_t(pixels_.width) : 0) {}

void PictureRows::add(const uint8_t* rgba) {
  if (rows_ >= height_) return;
  if (factor_ == 1) {
    for (int x = 0; x < width_; ++x, rgba += 4) {
      const uint32_t alpha = rgba[3];
      const auto part = [&](int i) { return (rgba[i] * alpha + 127) / 255; };
      pixels_.at(x, rows_) = alpha << 24 | part(0) << 16 | part(1) << 8 | part(2);
    }
    ++rows_;
    return;
  }
  for (int x = 0; x < width_;) {
    std::array<uint64_t, 4>& sum = sums_[size_t(x / factor_)];
    for (const int end = std::min(width_, x + factor_); x < end; ++x, rgba += 4) {
      for (int i = 0; i < 3; ++i) sum[size_t(i)] += uint32_t(rgba[i]) * rgba[3];
      sum[3] += rgba[3];
    }
  }
  if (++rows_ % factor_ == 0 || rows_ == height_) finishRow();
}

void PictureRows::finishRow() {
  const int y = (rows_ - 1) / factor_, high = rows_ - y * factor_;
  for (int x = 0; x < pixels_.width; ++x) {
    std::array<uint64_t, 4>& sum = sums_[size_t(x)];
    const uint64_t count = uint64_t(high) * uint64_t(std::min(factor_, width_ - x * factor_));
    const auto part = [&](size_t i) { return uint32_t((sum[i] + count * 127) / (count * 255)); };
    pixels_.at(x, y) = uint32_t((sum[3] + count / 2) / count) << 24 | part(0) << 16 | part(1) << 8 | part(2);
    sum = {};
  }
}
