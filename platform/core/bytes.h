// Numbers in files of bytes: little-endian, as the machine has it.
#pragma once
#include <cstring>
#include <string_view>

// 0 beyond the end.
template <class T>
T valueAt(std::string_view bytes, size_t offset) {
  T value{};
  if (offset <= bytes.size() && bytes.size() - offset >= sizeof value)
    std::memcpy(&value, bytes.data() + offset, sizeof value);
  return value;
}
