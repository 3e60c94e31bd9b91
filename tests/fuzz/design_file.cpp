// Design files: their elements become a drawing.
#include "database/database.h"
#include "dgn/convert.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  DesignFile file;
  if (file.readBytes({reinterpret_cast<const char*>(data), size}) != DesignFile::kRead) return -1;
  DgnLeftOut leftOut;
  drawingFromDgn(file, {}, nullptr, leftOut);
  return 0;
}
