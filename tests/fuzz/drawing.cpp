// The system's own drawing files. The checksums would hold back nearly every change, so the input is the content of one
// block that is not packed.
#include <zlib.h>

#include "database/database.h"
#include "database/files/drawing_reader.h"
#include "database/files/packed_format.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (!size) return -1;
  static const std::string empty = PackedOutput(OdDb::k2018, {}).finish(0x100);
  const uint32_t block[] = {uint32_t(size), uint32_t(size), uint32_t(crc32_z(0, data, size))};
  const size_t end = empty.size() - sizeof block;  // the last block, which ends the file
  std::string file = empty.substr(0, end);
  file.append(reinterpret_cast<const char*>(block), sizeof block);
  file.append(reinterpret_cast<const char*>(data), size);
  file += empty.substr(end);

  PackedInput input(file);
  OdDbDatabase drawing(false, true);
  readDrawing(drawing, input);
  return 0;
}
