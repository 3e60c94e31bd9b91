/*
 * Holds a file's bytes in memory and returns them unchanged, compressing page by page on several
 * threads only if the mark starts with "AC" and means a version before 2004.
 */
#include "database/files/original_file.h"

#include "core/on_threads.h"
#include "database/files/drawing_reader.h"
#include "database/files/page_compression.h"

constexpr size_t pageSize = 1 << 20;

OriginalFile::OriginalFile(std::string_view file, std::string_view mark, DwgClassNames classes)
    : mark_(mark),
      classes_(std::move(classes)),
      size_(file.size()),
      isPacked_(mark_.starts_with("AC") && versionOfMark(mark_) < OdDb::k2004) {
  if (!isPacked_) {
    pages_.emplace_back(file);
    return;
  }
  // Rounds up, so 2.5 MiB take three pages and an empty file none.
  pages_.resize((size_ + pageSize - 1) / pageSize);
  onThreads(pages_.size(), 1, [&](size_t page, size_t end) {
    for (; page < end; ++page) pages_[page] = compressPage(file.substr(page * pageSize, pageSize));
  });
}

std::string OriginalFile::contents() const {
  if (!isPacked_) return pages_.front();
  std::string file(size_, '\0');
  onThreads(pages_.size(), 1, [&](size_t page, size_t end) {
    for (; page < end; ++page) {
      const size_t at = page * pageSize;
      // The last page may be shorter, and its exact size isn't stored with it.
      decompressPage(pages_[page], file.data() + at, std::min(pageSize, size_ - at));
    }
  });
  return file;
}
