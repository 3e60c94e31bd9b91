#include "database/files/bit_input.h"

#include <bit>
#include <cmath>
#include <cstring>

uint32_t BitInput::bits(int count) {
  if (!count) return 0;
  if (left() < size_t(count)) {
    isOverrun_ = true;
    at_ = end_;
    return 0;
  }
  const size_t first = at_ / 8;
  uint64_t word = 0;
  if (first + sizeof word <= data_.size()) {
    std::memcpy(&word, data_.data() + first, sizeof word);
    word = __builtin_bswap64(word);
  } else {
    for (size_t i = 0; i < sizeof word; ++i)
      word = word << 8 | (first + i < data_.size() ? uint8_t(data_[first + i]) : 0);
  }
  word <<= at_ % 8;
  at_ += size_t(count);
  return uint32_t(word >> (64 - count));
}

uint64_t BitInput::number(int bytes) {
  uint64_t value = 0;
  for (int i = 0; i < bytes; ++i) value |= uint64_t(byte()) << 8 * i;
  return value;
}

// Damaged files may contain anything, so that infinite and undefined numbers count as 0.
static double finite(uint64_t bits) {
  const double value = std::bit_cast<double>(bits);
  return std::isfinite(value) ? value : 0;
}

double BitInput::real() {
  const uint64_t low = int32();
  return finite(uint64_t(int32()) << 32 | low);
}

enum { kWhole = 0, kShort = 1, kZero = 2, kUsual = 3 };

int16_t BitInput::shortInt16() {
  const uint32_t kind = bits(2);
  return kind == kWhole ? int16_t(int16()) : kind == kShort ? int16_t(byte()) : int16_t(kind == kUsual ? 256 : 0);
}

int32_t BitInput::shortInt32() {
  const uint32_t kind = bits(2);
  return kind == kWhole ? int32_t(int32()) : kind == kShort ? byte() : 0;
}

double BitInput::shortReal() {
  const uint32_t kind = bits(2);
  return kind == kWhole ? real() : kind == kShort ? 1 : 0;
}

void BitInput::shortPoint(double* axes) {
  for (int i = 0; i < 3; ++i) axes[i] = shortReal();
}

double BitInput::realNear(double known) {
  const uint32_t kind = bits(2);
  auto value = std::bit_cast<uint64_t>(known);
  if (kind == 0) return known;
  if (kind == 3) return real();
  if (kind == 2) value = (value & 0xFFFF0000FFFFFFFF) | uint64_t(int16()) << 32;
  return finite((value & 0xFFFFFFFF00000000) | int32());
}

void BitInput::direction(double* axes) {
  const bool isUp = bit();
  axes[0] = axes[1] = 0;
  axes[2] = 1;
  if (!isUp) shortPoint(axes);
}

void BitInput::bytes(char* out, size_t count) {
  if (!count) return;
  if (left() / 8 < count) {
    isOverrun_ = true;
    at_ = end_;
    std::memset(out, 0, count);
    return;
  }
  if (at_ % 8 == 0) {
    std::memcpy(out, data_.data() + at_ / 8, count);
    at_ += 8 * count;
    return;
  }
  for (; count >= 4; count -= 4, out += 4) {
    const uint32_t four = int32();
    std::memcpy(out, &four, sizeof four);
  }
  while (count--) *out++ = char(byte());
}

BitInput::Handle BitInput::handle() {
  Handle handle{int(bits(4)), 0};
  for (uint32_t count = bits(4); count; --count) handle.value = handle.value << 8 | byte();
  return handle;
}

void BitInput::skip(size_t bits) {
  isOverrun_ |= bits > left();
  at_ = bits > left() ? end_ : at_ + bits;
}
