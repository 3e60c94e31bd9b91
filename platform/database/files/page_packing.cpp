#include "database/files/page_packing.h"

#include <cstdint>
#include <cstring>
#include <vector>

namespace {

constexpr size_t shortestCopy = 4, shortestStart = 4, farthest = 0x4000;

// Lengths beyond what a byte tells: zeros stand for 255 each.
void appendRest(std::string& out, size_t rest) {
  for (; rest > 0xFF; rest -= 0xFF) out += '\0';
  out += char(rest);
}

void appendBytes(std::string& out, std::string_view bytes) {
  constexpr size_t most = 18;  // that one byte tells
  if (bytes.size() > most) {
    out += '\0';
    appendRest(out, bytes.size() - most);
  } else if (bytes.size() > 3) {
    out += char(bytes.size() - 3);
  }  // fewer are told with the copy before them
  out += bytes;
}

}  // namespace

std::string packPage(std::string_view page) {
  constexpr int hashBits = 13;
  std::vector<uint32_t> last(size_t(1) << hashBits);  // where such four bytes were seen, counted from 1
  const auto hash = [&](size_t at) {
    uint32_t four;
    std::memcpy(&four, page.data() + at, sizeof four);
    return four * 2654435761u >> (32 - hashBits);
  };
  std::string out;
  size_t begin = 0, at = 0, lastCopy = 0;  // of the bytes that wait; where the copy before them tells their number
  const auto takeBytes = [&](size_t end) {
    const std::string_view bytes = page.substr(begin, end - begin);
    if (lastCopy && bytes.size() < 4) out[lastCopy] = char(out[lastCopy] | bytes.size());
    appendBytes(out, bytes);
  };
  while (at + shortestCopy <= page.size()) {
    uint32_t& seen = last[hash(at)];
    const size_t from = seen ? seen - 1 : at;
    seen = uint32_t(at) + 1;
    size_t length = 0;
    if (from < at && at - from <= farthest && at >= shortestStart) {
      while (at + length < page.size() && page[from + length] == page[at + length]) ++length;
    }
    if (length < shortestCopy) {
      ++at;
      continue;
    }
    takeBytes(at);
    constexpr size_t most = 33;  // that one byte tells
    const size_t distance = at - from - 1;
    out += length > most ? '\x20' : char(length + 0x1E);
    if (length > most) appendRest(out, length - most);
    lastCopy = out.size();
    out += char((distance & 0x3F) << 2), out += char(distance >> 6);
    at += length, begin = at;
  }
  takeBytes(page.size());
  return out.append("\x11\0\0", 3);
}
