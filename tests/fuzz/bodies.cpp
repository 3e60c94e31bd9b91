// Text files of solids: what their records tell becomes bodies.
#include "solids/body_output.h"
#include "solids/modeller.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  int version = 0;
  BodyRecords records;
  if (!readBodyRecords({reinterpret_cast<const char*>(data), size}, version, records)) return -1;
  for (const BodyShape& body : modeller().read(version, records)) modeller().parts(body);
  return 0;
}
