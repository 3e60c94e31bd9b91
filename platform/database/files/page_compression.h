// LZ77 compression for the pages of .dwg files since version 2004.
#pragma once
#include <functional>
#include <memory>
#include <span>
#include <string>

std::string compressPage(std::string_view page);
std::string decompressPage(std::string_view packed, size_t size);        // shorter if it is damaged
size_t decompressPage(std::string_view packed, char* out, size_t size);  // returns how many bytes it could fill
constexpr size_t pagesAtOnce = 16;                                       // that are worth a thread
constexpr size_t largestUnpacked = 1 << 24;                              // damaged files may state any size

// A buffer whose memory is first touched by the threads that fill it.
class RawBytes {
 public:
  RawBytes() = default;
  explicit RawBytes(size_t size);
  operator std::string_view() const { return {bytes_.get(), size_}; }
  char* data() { return bytes_.get(); }
  size_t size() const { return size_; }

 private:
  std::unique_ptr<char[]> bytes_;
  size_t size_ = 0;
};

// Writes a decompressed page, of which there is room for so many bytes. Returns their number.
using FillPage = std::function<size_t(size_t page, char* out, size_t room)>;
// Joins decompressed pages, on several threads. `borders`: where each begins, ascending, and where the last one ends.
// Missing data are zeros.
RawBytes joinPages(std::span<const size_t> borders, const FillPage& fill);
