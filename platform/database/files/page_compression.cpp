/*
 * Compresses pages by replacing repeated bytes with copies of earlier output, unpacks them, and
 * joins many unpacked pages in one buffer. The compressed form alternates between runs of plain
 * bytes and copy instructions, whose two lowest offset bits hold the length of a following run of
 * up to three bytes. Unpacking accepts more forms of copies than compressing produces, and stops
 * at damage with what it has got so far.
 */
#include "database/files/page_compression.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <vector>

#include "core/memory_budget.h"
#include "core/on_threads.h"

namespace {

// A copy isn't made before the fourth byte, because a first run of fewer than four has no
// preceding copy to hold its length.
constexpr size_t shortestCopy = 4, shortestStart = 4, farthest = 0x4000;

// Encodes a length that exceeds one byte: each zero byte adds 255.
void appendRest(std::string& out, size_t rest) {
  // The rest must not be 0, which would be read as a continuation. 300 becomes 0x00 0x2D, and 255
  // stays one byte.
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

std::string compressPage(std::string_view page) {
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
    // The two lowest bits of that byte are still free. If they stay 0, the reader expects either a
    // run with its own length or the next copy.
    if (lastCopy && bytes.size() < 4) out[lastCopy] = char(out[lastCopy] | bytes.size());
    appendBytes(out, bytes);
  };
  while (at + shortestCopy <= page.size()) {
    uint32_t& seen = last[hash(at)];
    // Only the latest position for each hash is tried. Different bytes may share a hash, so the
    // comparison below decides.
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
    // At most 0x3FFF, which fits the 14 bits available: six in the first byte, eight in the
    // second.
    const size_t distance = at - from - 1;
    // Lengths 4 to 33 become 0x22 to 0x3F. The code 0x20 announces that the rest follows.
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

std::string decompressPage(std::string_view packed, size_t size) {
  std::string out(std::min(size, largestUnpacked), '\0');
  out.resize(decompressPage(packed, out.data(), out.size()));
  return out;
}

size_t decompressPage(std::string_view packed, char* out, size_t size) {
  constexpr size_t end = 0x11, firstCopy = 0x10;
  size_t at = 0, filled = 0;
  // Reading past the end gives the end code. As it isn't zero, it also ends the loop in rest().
  const auto byte = [&] { return at < packed.size() ? size_t(uint8_t(packed[at++])) : end; };
  const auto rest = [&] {
    size_t sum = 0, last = byte();
    for (; !last; last = byte()) sum += 0xFF;
    return sum + last;
  };
  const auto take = [&](size_t count) {
    filled += packed.substr(at, size - filled).copy(out + filled, count);
    // Must not exceed the size, as substr() would throw in the next call.
    at = std::min(packed.size(), at + count);
  };
  size_t code = byte();
  const auto takeRun = [&] {
    if (code >= firstCopy) return;
    take(code ? code + 3 : rest() + 18);
    code = byte();
  };
  takeRun();
  while (code >= firstCopy && code != end && filled < size) {
    size_t length = 0, back = 0, bytes = 0;
    if (code >= 0x40) {
      length = (code >> 4) - 1;
      back = byte() << 2 | (code >> 2 & 3);
      bytes = code & 3;
    } else {
      const bool isFar = code < 0x20;
      const size_t own = code & (isFar ? 15 : 31);
      length = own ? own + 2 : rest() + (isFar ? 9 : 33);
      const size_t low = byte();
      back = (byte() << 6 | low >> 2) + (isFar ? 0x3FFF : 0);
      bytes = low & 3;
    }
    // The copy would begin before the output, so the data are damaged.
    if (back >= filled) break;
    length = std::min(length, size - filled);
    char* const to = out + filled;
    if (const char* from = to - back - 1; length <= back + 1)
      std::memcpy(to, from, length);
    else  // repeats what it has just copied
      for (size_t i = 0; i < length; ++i) to[i] = from[i];
    filled += length;
    take(bytes);
    code = byte();
    if (!bytes) takeRun();
  }
  return filled;
}

RawBytes::RawBytes(size_t size) : size_(size) {
  MemoryBudget(1).add(size);
  bytes_ = std::make_unique_for_overwrite<char[]>(size);
}

// Needs at least one border. Each page is written only between its own two borders, so the threads
// need no lock. The buffer starts uninitialized, hence the zeros before the first page and after
// what each page could fill.
RawBytes joinPages(std::span<const size_t> borders, const FillPage& fill) {
  RawBytes all(borders.back());
  std::fill_n(all.data(), borders.front(), '\0');
  onThreads(borders.size() - 1, pagesAtOnce, [&](size_t i, size_t end) {
    for (; i < end; ++i) {
      char* const to = all.data() + borders[i];
      const size_t room = borders[i + 1] - borders[i];
      if (room) std::fill(to + fill(i, to, room), to + room, '\0');
    }
  });
  return all;
}
