// Text and binary DXF, read into a drawing; what could be read must be writable.
#include "database/database.h"
#include "database/files/drawing_reader.h"
#include "database/files/drawing_writer.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  DxfInput input({reinterpret_cast<const char*>(data), size});
  if (!input.isDxf()) return -1;
  OdDbDatabase drawing(false, true);
  if (readDrawing(drawing, input).result) return 0;
  for (OdDb::DwgVersion version : {OdDb::kR12, OdDb::k2018}) {
    DxfOutput output(version, 16, L"ANSI_1252");
    writeDrawing(drawing, output, {version, true, L"ANSI_1252"}, true);
  }
  return 0;
}
