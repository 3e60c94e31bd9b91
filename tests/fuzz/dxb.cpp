// DXB files, read into an open drawing.
#include "exchange/dxb.h"

#include "database/database.h"
#include "editor/document.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  KvApDocument* document = kvDocManagerPtr()->open(std::make_unique<OdDbDatabase>(), L"Drawing1");
  DxbContent content;
  // The result is kept until the document is closed; returning at once would leave one more
  // document open after each run.
  const bool read = readDxb(std::string(reinterpret_cast<const char*>(data), size), content);
  kvDocManagerPtr()->close(document);
  return read ? 0 : -1;
}
