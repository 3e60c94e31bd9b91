#include "entities/bit_polyline.h"

#include <bit>

namespace {

class Bits {
 public:
  explicit Bits(std::span<const uint8_t> bytes) : bytes_(bytes) {}
  unsigned take(int count) {
    unsigned value = 0;
    for (; count; --count, ++at_) {
      value = value << 1 | (at_ / 8 < bytes_.size() ? bytes_[at_ / 8] >> (7 - at_ % 8) & 1 : 0);
    }
    return value;
  }
  uint64_t number(int bytes) {
    uint64_t value = 0;
    for (int i = 0; i < bytes; ++i) value |= uint64_t(take(8)) << 8 * i;
    return value;
  }
  double wholeReal() { return std::bit_cast<double>(number(sizeof(double))); }

  // A two-bit code in front of each value says how many bytes follow, or that it has a common default value.
  uint64_t integer(int bytes) {
    const unsigned form = take(2);
    return form == 0 ? number(bytes) : form == 1 ? number(1) : form == 2 ? 0 : 256;
  }
  double real() {
    const unsigned form = take(2);
    return form == 0 ? wholeReal() : form == 1 ? 1 : 0;
  }
  double realNear(double known) {
    const unsigned form = take(2);
    if (form == 3) return wholeReal();
    auto bits = std::bit_cast<uint64_t>(known);
    if (form == 2) bits = (bits & ~(uint64_t(0xFFFF) << 32)) | number(2) << 32;
    if (form > 0) bits = (bits & ~uint64_t(0xFFFFFFFF)) | number(4);
    return std::bit_cast<double>(bits);
  }
  size_t bytesTaken() const { return (at_ + 7) / 8; }

 private:
  std::span<const uint8_t> bytes_;
  size_t at_ = 0;
};

// Since release 2010 the vertices also have identifiers; the data don't say whether they are present.
std::optional<OdGiPolyline> polylineIn(std::span<const uint8_t> data, bool hasNumbers) {
  enum { kNormal = 1, kThickness = 2, kWidth = 4, kElevation = 8, kBulges = 16, kWidths = 32, kClosed = 512 };
  Bits bits(data);
  OdGiPolyline polyline;
  const uint64_t flags = bits.integer(2);
  const double width = flags & kWidth ? bits.real() : 0;
  if (flags & kElevation) polyline.elevation = bits.real();
  if (flags & kThickness) bits.real();
  if (flags & kNormal) {
    polyline.normal.x = bits.real();
    polyline.normal.y = bits.real();
    polyline.normal.z = bits.real();
  }
  const uint64_t count = bits.integer(4), bulges = flags & kBulges ? bits.integer(4) : 0;
  const uint64_t numbers = hasNumbers ? bits.integer(4) : 0, widths = flags & kWidths ? bits.integer(4) : 0;
  if (count < 2 || count > data.size() * 2 || bulges > count || numbers > count || widths > count) return std::nullopt;
  polyline.closed = flags & kClosed;
  polyline.vertices.resize(count);
  OdGePoint2d before;
  for (auto& vertex : polyline.vertices) {
    const bool isFirst = &vertex == &polyline.vertices.front();
    vertex.point.x = isFirst ? bits.wholeReal() : bits.realNear(before.x);
    vertex.point.y = isFirst ? bits.wholeReal() : bits.realNear(before.y);
    vertex.startWidth = vertex.endWidth = width;
    before = vertex.point;
  }
  for (size_t i = 0; i < bulges; ++i) polyline.vertices[i].bulge = bits.real();
  for (size_t i = 0; i < numbers; ++i) bits.integer(4);
  for (size_t i = 0; i < widths; ++i) {
    polyline.vertices[i].startWidth = bits.real();
    polyline.vertices[i].endWidth = bits.real();
  }
  constexpr double farthest = 1e100;
  const bool isSound = std::ranges::all_of(polyline.vertices, [](const OdGiPolyline::Vertex& v) {
    return std::abs(v.point.x) < farthest && std::abs(v.point.y) < farthest && std::abs(v.bulge) < farthest &&
           std::abs(v.startWidth) < farthest && std::abs(v.endWidth) < farthest;
  });
  if (!isSound || bits.bytesTaken() != data.size() || polyline.normal.isZeroLength()) return std::nullopt;
  polyline.normal.normalize();
  return polyline;
}

}  // namespace

std::optional<OdGiPolyline> polylineOfBits(std::span<const uint8_t> data) {
  auto polyline = polylineIn(data, false);
  return polyline ? polyline : polylineIn(data, true);
}
