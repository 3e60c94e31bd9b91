#include "database/files/dwg_pages_2007.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

#include "database/files/page_compression.h"

namespace {

// Literal bytes are stored in pieces, the last one first; pieces of 2 and 3 bytes are reversed. These are the lengths
// of the pieces for 0 to 31 bytes.
constexpr std::string_view pieces[] = {"",    "1",    "2",     "3",     "4",    "14",    "141",   "241",
                                       "8",   "18",   "181",   "281",   "48",   "148",   "1481",  "2481",
                                       "88",  "818",  "1881",  "388",   "488",  "1488",  "2488",  "3488",
                                       "888", "8188", "18188", "28188", "4888", "14888", "24888", "148882"};

void appendPieces(std::string& out, std::string_view bytes) {
  while (!bytes.empty()) {
    const std::string_view lengths = bytes.size() < std::size(pieces) ? pieces[bytes.size()] : "8888";
    size_t end = out.size();
    for (char length : lengths) end += size_t(length - '0');
    out.resize(end);
    for (char digit : lengths) {
      const size_t length = size_t(digit - '0');
      end -= length;
      std::memcpy(&out[end], bytes.data(), length);
      if (length == 2 || length == 3) std::reverse(&out[end], &out[end] + length);
      bytes.remove_prefix(length);
    }
  }
}

// The inverse.
void takePieces(std::string& out, std::string_view run) {
  while (!run.empty()) {
    const std::string_view lengths = run.size() < std::size(pieces) ? pieces[run.size()] : "8888";
    size_t end = 0;
    for (char length : lengths) end += size_t(length - '0');
    const std::string_view rest = run.substr(end);
    for (char digit : lengths) {
      const size_t length = size_t(digit - '0');
      end -= length;
      out += run.substr(end, length);
      if (length == 2 || length == 3) std::reverse(out.end() - ptrdiff_t(length), out.end());
    }
    run = rest;
  }
}

void appendInt16(std::string& out, size_t value) {
  out += char(value);
  out += char(value >> 8);
}

constexpr size_t longRun = 8;  // the last byte of a copy holds the length of shorter runs

void appendLength(std::string& out, size_t length) {
  constexpr size_t inByte = 15 + longRun, inTwoBytes = inByte + 0xFF, most = 0xFFFF;
  out += char(std::min(length, inByte) - longRun);
  if (length < inByte) return;
  out += char(std::min(length, inTwoBytes) - inByte);
  if (length < inTwoBytes) return;
  for (length -= inTwoBytes; length >= most; length -= most) appendInt16(out, most);
  appendInt16(out, length);
}

// afterCopy: no new bytes lie between the previous copy and this one.
void appendCopy(std::string& out, size_t length, size_t distance, bool afterCopy) {
  const size_t back = distance - 1;
  if (length < 15 && distance <= 0x200) {
    out += char(length << 4 | (back & 15));
    out += char(back >> 4 << 3);
  } else if (length < 19 && distance <= 0x2000) {
    out += char(0x10 | (length - 3));
    out += char(back);
    out += char(back >> 8 << 3);
  } else if (length >= 19 && length < 51 && distance <= 0x1000) {
    const size_t more = length - 19;
    out += char((afterCopy ? 0xF0 : 0) | (more & 15));
    out += char(back);
    out += char(back >> 8 << 3 | (more & 16) << 3);
  } else if (length < 0x100) {
    out += char(0x20 | (length & 7));
    appendInt16(out, distance);
    out += char(length & 0xF8);
  } else {
    const size_t more = length - 0x100;
    out += char(0x28 | (more & 7));
    appendInt16(out, back);
    out += char(more >> 3);
    out += char(more >> 11 << 3);
  }
}

}  // namespace

std::string compressPage2007(std::string_view page) {
  constexpr size_t shortest = 4, longest = 0xFFFF, farthest = 0xFFFF;
  constexpr int hashBits = 13;
  std::vector<uint32_t> last(size_t(1) << hashBits);  // last position of each hashed 4-byte sequence, plus 1
  std::string out;
  size_t begin = 0, at = 0;  // begin: start of the pending new bytes
  const auto takeBytes = [&](size_t end) {
    const std::string_view bytes = page.substr(begin, end - begin);
    if (bytes.size() >= longRun) {
      appendLength(out, bytes.size());
    } else if (out.empty()) {
      out.append("\x20\0\0", 3) += char(bytes.size());
    } else {
      out.back() = char(out.back() | bytes.size());
    }
    appendPieces(out, bytes);
  };
  while (at + shortest <= page.size()) {
    uint32_t four;
    std::memcpy(&four, page.data() + at, sizeof four);
    uint32_t& seen = last[four * 2654435761u >> (32 - hashBits)];
    const size_t from = seen ? seen - 1 : at;
    seen = uint32_t(at) + 1;
    size_t length = 0;
    if (from < at && at - from <= farthest)
      while (length < longest && at + length < page.size() && page[from + length] == page[at + length]) ++length;
    if (length < shortest) {
      ++at;
      continue;
    }
    const bool afterCopy = begin == at;
    takeBytes(at);
    appendCopy(out, length, at - from, afterCopy);
    begin = at += length;
  }
  takeBytes(page.size());
  return out;
}

std::string decompressPage2007(std::string_view packed, size_t size) {
  if (packed.size() == size) return std::string(packed);
  size = std::min(size, largestUnpacked);
  std::string out;
  size_t at = 0;
  const auto byte = [&] { return at < packed.size() ? size_t(uint8_t(packed[at++])) : 0; };
  const auto int16 = [&] {
    const size_t low = byte();
    return low | byte() << 8;
  };
  const auto take = [&](size_t count) {
    const std::string_view run = packed.substr(std::min(at, packed.size()), count);
    at += count;
    takePieces(out, run);
  };
  const auto takeLongRun = [&] {
    size_t count = byte() + longRun;
    if (count >= 15 + longRun) count += byte();
    if (count >= 15 + longRun + 0xFF) {
      size_t more = 0xFFFF;
      while (more == 0xFFFF && at < packed.size()) count += more = int16();
    }
    take(count);
  };
  if (packed.starts_with('\x20')) {
    at = 3;
    take(byte());
  } else {
    takeLongRun();
  }
  for (bool isBare = false; at < packed.size() && out.size() < size;) {  // bare: a copy came last, without new bytes
    if (isBare && uint8_t(packed[at]) < 0x10) {
      isBare = false;
      takeLongRun();
      continue;
    }
    const size_t code = byte(), kind = code >> 4;
    size_t length = kind, back = 0, last = 0;
    if (kind == 0 || (kind == 15 && isBare)) {
      back = byte() + 1;
      last = byte();
      length = (code & 15) + 19 + (last >> 3 & 16);
      back += (last >> 3 & 15) << 8;
    } else if (kind == 1) {
      length = (code & 15) + 3;
      back = byte() + 1;
      last = byte();
      back += last >> 3 << 8;
    } else if (kind == 2) {
      back = int16();
      const bool isLong = code & 8;
      const size_t more = isLong ? byte() : 0;
      last = byte();
      length = isLong ? (code & 7) + (more << 3) + (last >> 3 << 11) + 0x100 : (code & 7) | (last & 0xF8);
      back += isLong;
    } else {
      last = byte();
      back = ((code & 15) | last >> 3 << 4) + 1;
    }
    if (!back || back > out.size()) break;
    for (length = std::min(length, size - out.size()); length; --length) out += out[out.size() - back];
    isBare = !(last & 7);
    take(last & 7);
  }
  return out;
}

namespace {

template <typename Use>
void inOrderOfSums(std::string_view data, const Use& use) {
  constexpr size_t order[] = {6, 7, 4, 5, 2, 3, 0, 1};
  size_t at = 0;
  for (; at + 8 <= data.size(); at += 8)
    for (size_t place : order) use(uint8_t(data[at + place]));
  if (at + 4 <= data.size()) {
    for (size_t i = 4; i < 8; ++i) use(uint8_t(data[at + order[i]]));
    at += 4;
  }
  for (; at < data.size(); ++at) use(uint8_t(data[at]));
}

constexpr uint64_t factor = 0x343FD, addend = 0x269EC3;
uint64_t seedOf(std::string_view data) { return data.size() * factor + addend; }
uint64_t seedOfPage(std::string_view data) {
  const uint64_t seed = seedOf(data);
  return ~((seed * factor + addend) << 32 | seed);
}

using SumTable = std::array<uint64_t, 256>;

uint64_t sumFromHighest(std::string_view data, uint64_t sum) {
  static const SumTable table = [] {
    SumTable table;
    for (uint64_t i = 0; i < table.size(); ++i) {
      table[i] = i << 56;
      for (int bit = 0; bit < 8; ++bit) table[i] = table[i] << 1 ^ (table[i] >> 63 ? 0x42F0E1EBA9EA3693 : 0);
    }
    return table;
  }();
  inOrderOfSums(data, [&](uint8_t byte) { sum = sum << 8 ^ table[sum >> 56 ^ byte]; });
  return ~sum;
}

}  // namespace

uint32_t sumOfContents(std::string_view data) {
  constexpr uint32_t modulus = 0xFFF1;
  const uint64_t seed = seedOf(data);
  uint32_t low = seed & 0xFFFF, high = seed >> 16 & 0xFFFF;
  inOrderOfSums(data, [&](uint8_t byte) {
    low = (low + byte) % modulus;
    high = (high + low) % modulus;
  });
  return high << 16 | low;
}

uint64_t sumOfPage(std::string_view data) {
  static const SumTable table = [] {
    SumTable table;
    for (uint64_t i = 0; i < table.size(); ++i) {
      table[i] = i;
      for (int bit = 0; bit < 8; ++bit) table[i] = table[i] >> 1 ^ (table[i] & 1 ? 0x95AC9329AC4BC9B5 : 0);
    }
    return table;
  }();
  uint64_t sum = seedOfPage(data);
  inOrderOfSums(data, [&](uint8_t byte) { sum = sum >> 8 ^ table[(sum ^ byte) & 0xFF]; });
  return sum;
}

uint64_t sumOfHead(std::string_view data) {
  const uint64_t seed = seedOf(data);
  return sumFromHighest(data, ~(data.size() + (seed << 32) + seed * factor + addend));
}

uint64_t sumOfKey(std::string_view key) { return sumFromHighest(key, seedOfPage(key)); }

void fillPage(std::string& data, size_t size) {
  static constexpr std::array<uint8_t, 251> filling = {
      0xAD, 0x8E, 0x0E, 0x96, 0x2F, 0xB2, 0x15, 0x45, 0x28, 0xEA, 0x2B, 0x25, 0xCB, 0xC9, 0xBA, 0x71, 0xB6, 0xB6,
      0x34, 0x91, 0x09, 0x69, 0x7E, 0x6E, 0x2E, 0xB8, 0x4C, 0x7D, 0x92, 0xD1, 0x1E, 0x5B, 0x07, 0x5A, 0x55, 0x30,
      0xCC, 0x43, 0x0B, 0x29, 0x86, 0xEB, 0x4D, 0x23, 0xE9, 0xA1, 0x72, 0x99, 0xC3, 0xA4, 0x4D, 0x74, 0x97, 0xD2,
      0x1B, 0xC9, 0x72, 0x48, 0xB7, 0x6D, 0x6E, 0x20, 0x3A, 0xDE, 0x11, 0x20, 0x44, 0xA7, 0x90, 0xD2, 0x8F, 0x57,
      0x47, 0xAC, 0x64, 0x71, 0xB1, 0x6D, 0xD3, 0xDA, 0x4E, 0x89, 0xFC, 0x92, 0x11, 0xD7, 0x2F, 0xF4, 0x30, 0x7C,
      0x76, 0x6A, 0x6C, 0x38, 0x8C, 0x7A, 0x19, 0x98, 0x7F, 0xEA, 0x5B, 0xEC, 0x72, 0xED, 0xD2, 0x56, 0x3A, 0xC5,
      0x90, 0x19, 0x31, 0x94, 0xB6, 0x38, 0x0C, 0x09, 0xEB, 0xC5, 0x25, 0x71, 0x70, 0x4F, 0x37, 0xFC, 0x7E, 0xE3,
      0x7B, 0xCB, 0x71, 0xA5, 0x09, 0x89, 0x80, 0xD1, 0x7D, 0x44, 0x07, 0xB1, 0x48, 0x81, 0x1C, 0x84, 0x8C, 0xDB,
      0x5F, 0xB7, 0xFD, 0x81, 0xD6, 0x1C, 0xC5, 0x4F, 0xF9, 0x6F, 0x14, 0x73, 0xFF, 0xE4, 0xC3, 0x06, 0xC3, 0xCF,
      0xCE, 0x57, 0xB3, 0xC9, 0x14, 0xD8, 0x9A, 0xC2, 0xF2, 0x23, 0xED, 0x30, 0x21, 0x63, 0x48, 0x99, 0xBA, 0xC5,
      0xC4, 0x9D, 0xB4, 0xB3, 0x4C, 0x35, 0x1B, 0x67, 0x90, 0x3C, 0x5D, 0x2E, 0x00, 0xF5, 0x21, 0x98, 0xFB, 0xBB,
      0x91, 0xBC, 0x6F, 0x6A, 0xE6, 0x92, 0x34, 0x52, 0xD7, 0x28, 0xB8, 0x42, 0x5D, 0x87, 0x97, 0xDD, 0x96, 0x9B,
      0xFF, 0x28, 0x2D, 0x0A, 0xD2, 0xA3, 0xBA, 0xE1, 0xAD, 0x7A, 0x04, 0x97, 0x44, 0x0E, 0x35, 0x29, 0x0E, 0x05,
      0x6D, 0xBA, 0xF7, 0x69, 0x0A, 0x18, 0xAF, 0xFD, 0x91, 0x28, 0x48, 0xBD, 0x24, 0xE6, 0xD5, 0xD1, 0xD8};
  for (size_t i = 0; data.size() < size; ++i) data += char(filling[i % filling.size()]);
}

namespace {

// Reed-Solomon code.
class Coder {
 public:
  Coder(size_t contents, unsigned polynomial) : contents(contents), polynomial_(polynomial) {
    constexpr unsigned inverseOf2 = 254;  // as a power of 2
    uint8_t half = 1;
    for (unsigned i = 0; i < inverseOf2; ++i) half = times(half, 2);
    // Product of the factors x - 2^-i, without its first coefficient 1.
    std::array<uint8_t, most> divisor{};
    uint8_t root = 1;
    for (size_t i = 0; i < blockSize - contents; ++i) {
      root = times(root, half);
      for (size_t k = i + 1; k-- > 0;) divisor[k] = uint8_t(divisor[k] ^ times(root, k ? divisor[k - 1] : 1));
    }
    for (size_t byte = 0; byte < multiples_.size(); ++byte)
      for (size_t i = 0; i < most; ++i) multiples_[byte][i] = times(uint8_t(byte), divisor[i]);
  }

  std::string parities(std::string_view block) const {
    std::array<uint8_t, most + 1> rest{};
    for (char byte : block) {
      const auto& multiple = multiples_[uint8_t(uint8_t(byte) ^ rest[0])];
      for (size_t i = 0; i < most; ++i) rest[i] = uint8_t(rest[i + 1] ^ multiple[i]);
    }
    return {rest.begin(), rest.begin() + blockSize - contents};
  }

  const size_t contents;

 private:
  static constexpr size_t most = 16;  // parities of a block

  uint8_t times(unsigned a, unsigned b) const {
    unsigned product = 0;
    for (; b; b >>= 1) {
      if (b & 1) product ^= a;
      a <<= 1;
      if (a & 0x100) a ^= polynomial_;
    }
    return uint8_t(product);
  }

  const unsigned polynomial_;
  std::array<std::array<uint8_t, most>, 256> multiples_;
};

const Coder& coderOf(PageKind2007 code) {
  static const Coder system(239, 0x169), data(251, 0x11D);
  return code == PageKind2007::kSystem ? system : data;
}

}  // namespace

size_t dataBytesPerBlock(PageKind2007 code) { return coderOf(code).contents; }
std::string parities(std::string_view block, PageKind2007 code) { return coderOf(code).parities(block); }

std::string withParities(std::string data, PageKind2007 code) {
  const size_t contents = dataBytesPerBlock(code), count = (data.size() + contents - 1) / contents;
  fillPage(data, count * contents);
  std::string out(count * blockSize, '\0');
  for (size_t block = 0; block < count; ++block) {
    const std::string bytes = data.substr(block * contents, contents);
    size_t at = block;
    for (char byte : bytes + parities(bytes, code)) {
      out[at] = byte;
      at += count;
    }
  }
  return out;
}

std::string withoutParities(std::string_view page, size_t count, size_t size, PageKind2007 code) {
  const size_t contents = dataBytesPerBlock(code);
  std::string data;
  count = std::min(count, page.size());
  for (size_t block = 0; block < count && data.size() < size; ++block)
    for (size_t i = 0; i < contents && i * count + block < page.size(); ++i) data += page[i * count + block];
  data.resize(std::min(data.size(), size));
  return data;
}
