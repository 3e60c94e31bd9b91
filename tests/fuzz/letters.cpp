// Shape fonts, hatch patterns and the format codes of texts.
#include "graphics/hatch_lines.h"
#include "graphics/shape_font.h"
#include "graphics/text_layout.h"

// The same bytes are tried as a font, as patterns and as a text, one after the other. None of
// these depends on the others, so bytes that are no font still reach the rest.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string bytes(reinterpret_cast<const char*>(data), size);
  if (auto font = readShapeFile(bytes)) {
    for (int number : font->shapeNumbers()) {
      font->getName(number);
      font->shape(number);
      for (bool vertical : {false, true}) font->glyph(char32_t(number), vertical);
    }
  }
  HatchLoop square;
  // The square gives the patterns an area to fill.
  for (OdGePoint2d p : {OdGePoint2d(0, 0), {10, 0}, {10, 10}, {0, 10}}) square.addLine(p);
  for (const HatchPattern& pattern : readHatchPatterns(bytes)) {
    std::vector<HatchSegment> lines;
    fillWithLines({square}, HatchIslands::alternate, *pattern.families, 1000, lines);
  }
  TextFormat format;
  format.width = 5;
  layOutText(format, fromUtf8(bytes));
  return 0;
}
