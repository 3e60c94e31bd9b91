#include "database/files/page_packing.h"

#include <cstdint>
#include <cstring>
#include <vector>

namespace {

constexpr size_t shortestCopy = 4, shortestStart = 4, farthest = 0x4000;

// Encodes a length that exceeds one byte: each zero byte adds 255.
void appendRest(std::string& out, size_t rest) {
  for (; rest > 0xFF; rest -= 0xFF) out += '\0';
  out += char(rest);
}

void appendBytes(std::string& out, std::string_view bytes) {
  constexpr size_t most = 18;  // longest length that fits into one byte
  if (bytes.size() > most) {
    out += '\0';
    appendRest(out, bytes.size() - most);
  } else if (bytes.size() > 3) {
    out += char(bytes.size() - 3);
  }  // shorter runs are encoded in the preceding copy
  out += bytes;
}

}  // namespace

std::string packPage(std::string_view page) {
  constexpr int hashBits = 13;
  std::vector<uint32_t> last(size_t(1) << hashBits);  // last position of each hashed 4-byte sequence, plus 1
  const auto hash = [&](size_t at) {
    uint32_t four;
    std::memcpy(&four, page.data() + at, sizeof four);
    return four * 2654435761u >> (32 - hashBits);
  };
  std::string out;
  // begin: start of the pending literal bytes; lastCopy: position of the last copy instruction, which
  // stores a short literal length.
  size_t begin = 0, at = 0, lastCopy = 0;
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
    constexpr size_t most = 33;  // longest length that fits into one byte
    const size_t distance = at - from - 1;
    out += length > most ? '\x20' : char(length + 0x1E);
    if (length > most) appendRest(out, length - most);
    lastCopy = out.size();
    out += char((distance & 0x3F) << 2);
    out += char(distance >> 6);
    at += length;
    begin = at;
  }
  takeBytes(page.size());
  return out.append("\x11\0\0", 3);
}
