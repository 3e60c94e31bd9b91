// Published plots: old files and command streams, packages, and pages in markup. The checksums of an archive would hold
// back nearly every change, so markup is also read without one.
#include "dwf/fixed_page.h"
#include "dwf/plot_file.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string bytes(reinterpret_cast<const char*>(data), size);
  Pixels pixels(64, 64);
  try {
    if (bytes.starts_with("<")) {
      PagePicture picture;
      const FixedPageParts parts{[](const OdString&, std::string&) { return false; }, "N_", {{1, 0}, {5, 1}}};
      return readFixedPage(bytes, L"a/b.fpage", parts, picture) ? 0 : -1;
    }
    ReaderEnd result;
    const auto file = PlotFile::open(bytes, {}, result);
    if (!file) return -1;
    const PlotFile::Page& page = file->pages()[0];
    const std::vector<bool> layersOn(file->layers().size(), true);
    for (double part : {1.0, 0.01})
      file->draw(0, {{0, 0}, {page.width * part, page.height * part}}, {1, 96, part < 1, layersOn}, pixels);
  } catch (const std::bad_alloc&) {  // expected for huge sizes
  }
  return 0;
}
