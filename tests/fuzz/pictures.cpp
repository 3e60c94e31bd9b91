// Picture formats that the program decodes itself.
#include <sys/mman.h>
#include <unistd.h>

#include "picturefiles/own_formats.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view file(reinterpret_cast<const char*>(data), size);
  Pixels pixels;
  ImageInfo info;
  int width = 0, height = 0;
  for (const OwnFormat* format : {&pcxFormat, &flicFormat, &pictFormat, &calsFormat})
    if (format->isFormat(file)) return format->read(file, width, height, info, &pixels) ? 0 : -1;
  // The header file of a satellite image, then its numbers.
  const size_t end = file.find("\n\n");
  if (end == file.npos) return -1;
  const int numbers = memfd_create("numbers", 0);
  const bool isWritten = write(numbers, data + end, size - end) == ssize_t(size - end);
  const bool isRead = isWritten && readBands({numbers}, file.substr(0, end), width, height, info, &pixels);
  close(numbers);
  return isRead ? 0 : -1;
}
