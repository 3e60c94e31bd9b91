// 3DS scenes.
#include "exchange/scene_3ds.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  // Bytes that give no scene are not added to the fuzzer's collection.
  return readScene3ds({reinterpret_cast<const char*>(data), size}) ? 0 : -1;
}
