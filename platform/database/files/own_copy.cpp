/*
 * Appends a second representation of a drawing to a finished file and finds it again. The standard
 * part comes first, then the own copy, then a tail of fixed size that gives both lengths, so
 * readers start from the end of the file. The checksum covers the standard part only, so a copy is
 * no longer returned once that part has changed.
 */
#include "database/files/own_copy.h"

#include <zlib.h>

#include <cstring>
#include <future>
#include <istream>

namespace {

constexpr std::string_view tailMark("\x8DTVXcopy", 8);

struct Tail {
  uint64_t sharedSize, ownSize;
  uint32_t checksum, unused;  // of the standard part
  char mark[8];
};

uint32_t checksum(std::string_view data) {
  return uint32_t(crc32_z(0, reinterpret_cast<const Bytef*>(data.data()), data.size()));
}

// The same on several threads.
uint32_t checksumOfLarge(std::string_view data) {
  constexpr size_t parts = 4, worthwhile = 1 << 20;
  if (data.size() < worthwhile) return checksum(data);
  // The last part also takes the remainder: 4194307 bytes give three parts of 1048576 and one of
  // 1048579.
  const size_t size = data.size() / parts;
  std::future<uint32_t> others[parts - 1];
  for (size_t i = 1; i < parts; ++i) {
    others[i - 1] = std::async([part = data.substr(i * size, i + 1 < parts ? size : data.npos)] { return checksum(part); });
  }
  uLong all = checksum(data.substr(0, size));
  for (size_t i = 1; i < parts; ++i) {
    // Combining needs the length of the part being added, and the parts must follow in file order.
    all = crc32_combine(all, others[i - 1].get(), z_off_t(i + 1 < parts ? size : data.size() - i * size));
  }
  return uint32_t(all);
}

bool isTail(const Tail& tail, size_t fileSize) {
  // Both sizes are compared with the file size first, so that huge values can't make the sum wrap
  // around to a match.
  return std::string_view(tail.mark, sizeof tail.mark) == tailMark && tail.sharedSize < fileSize &&
         tail.ownSize < fileSize && tail.sharedSize + tail.ownSize + sizeof tail == fileSize;
}

bool readTail(std::string_view file, Tail& tail) {
  if (file.size() < sizeof tail) return false;
  std::memcpy(&tail, file.data() + file.size() - sizeof tail, sizeof tail);
  return isTail(tail, file.size());
}

}  // namespace

void appendOwnCopy(std::string& file, std::string_view own) {
  // Size and checksum must be taken before anything is appended.
  Tail tail{file.size(), own.size(), checksumOfLarge(file), 0, {}};
  tailMark.copy(tail.mark, sizeof tail.mark);
  file += own;
  file.append(reinterpret_cast<const char*>(&tail), sizeof tail);
}

std::string_view ownCopyIn(std::string_view file) {
  Tail tail;
  if (!readTail(file, tail) || checksumOfLarge(file.substr(0, tail.sharedSize)) != tail.checksum) return {};
  return file.substr(tail.sharedSize, tail.ownSize);
}

// Reads only the tail and doesn't compare the checksum, so ownCopyIn can still return nothing.
bool hasOwnCopy(std::istream& file) {
  Tail tail;
  file.seekg(0, std::ios::end);
  const auto size = file.tellg();
  if (size < std::streamoff(sizeof tail)) return false;
  file.seekg(size - std::streamoff(sizeof tail));
  return file.read(reinterpret_cast<char*>(&tail), sizeof tail) && isTail(tail, size_t(size));
}

size_t sizeWithoutOwnCopy(std::string_view file) {
  Tail tail;
  return readTail(file, tail) ? size_t(tail.sharedSize) : file.size();
}
