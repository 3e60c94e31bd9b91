// Windows metafiles of all three kinds: their records are played, their figures and texts taken.
#include "graphics/metafile.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  for (auto read : {Metafile::readEnhanced, Metafile::readPlaceable, Metafile::readClipboard}) {
    const auto file = read(bytes);
    if (!file) continue;
    MetafileState state;
    for (const MetafileRecord& record : file->records()) {
      record.figures();
      record.point();
      record.text();
      record.transform();
      state.play(record);
    }
  }
  return 0;
}
