// Reads little-endian numbers from binary data; assumes a little-endian machine.
#pragma once
#include <cstring>
#include <string_view>

// Returns 0 when the value would reach beyond the end.
template <class T>
T valueAt(std::string_view bytes, size_t offset) {
  T value{};
  if (offset <= bytes.size() && bytes.size() - offset >= sizeof value)
    std::memcpy(&value, bytes.data() + offset, sizeof value);
  return value;
}
