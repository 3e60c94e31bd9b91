// Bit stream of .dwg files: reads the encodings that BitOutput writes. After its end come zeros.
#pragma once
#include <cstdint>
#include <string_view>

class BitInput {
 public:
  BitInput() = default;
  BitInput(std::string_view data, size_t begin, size_t end)  // positions in bits
      : data_(data), at_(begin), end_(end < 8 * data.size() ? end : 8 * data.size()) {}

  bool bit() { return bits(1); }
  uint32_t bits(int count);  // most significant bit first; at most 32
  uint8_t byte() { return uint8_t(bits(8)); }
  uint16_t int16() { return __builtin_bswap16(uint16_t(bits(16))); }
  uint32_t int32() { return __builtin_bswap32(bits(32)); }
  uint64_t number(int bytes);
  double real();

  int16_t shortInt16();
  int32_t shortInt32();
  double shortReal();
  void shortPoint(double* axes);
  double realNear(double known);
  double thickness() { return bit() ? 0 : shortReal(); }
  void direction(double* axes);
  void bytes(char* out, size_t count);
  struct Handle {
    int code = 0;
    uint64_t value = 0;
    // Codes from 6 on store the distance from another handle.
    uint64_t from(uint64_t own) const {
      return code == 6 ? own + 1 : code == 8 ? own - 1 : code == 10 ? own + value : code == 12 ? own - value : value;
    }
  };
  Handle handle();

  size_t at() const { return at_; }
  size_t end() const { return end_; }
  size_t left() const { return end_ > at_ ? end_ - at_ : 0; }
  void skip(size_t bits);
  void goTo(size_t at) { at_ = at; }
  bool isOverrun() const { return isOverrun_; }  // more was read than there is

 private:
  std::string_view data_;
  size_t at_ = 0, end_ = 0;
  bool isOverrun_ = false;
};
