/*
 * Draws small pictures with MetafileWriter or a canvas, reads the bytes back through Metafile and
 * compares the outcome with what went in. Records have to be played into a MetafileState in file
 * order, because a drawing record takes its pen, brush and font from those before it. One helper
 * turns that walk into lines of text, so that several file forms can share one expectation; fill
 * rules and image bytes are searched for in the raw file.
 */
#include "graphics/metafile.h"

#include <gtest/gtest.h>

#include "core/path.h"
#include "graphics/canvas.h"
#include "graphics/metafile_writer.h"

namespace {

// What a reader sees: each drawing record with the colour that counts for it.
std::vector<OdString> seen(const Metafile* file) {
  std::vector<OdString> out;
  MetafileState state;
  for (const MetafileRecord& record : file ? file->records() : std::vector<MetafileRecord>()) {
    state.play(record);
    if (record.type == EMR_SETWINDOWEXTEX) out.push_back(formatText(L"%d x %d", record.point().x, record.point().y));
    for (const auto& figure : record.figures()) {
      // A closed figure counts by its brush, an open one by its pen. Red is the lowest byte of the
      // colour, so RGB(255, 0, 0) prints as 0000ff.
      OdString line = formatText(L"%06x", record.isClosed() ? state.brush.color : state.pen.color);
      for (CPoint p : figure) line += formatText(L" %d,%d", p.x, p.y);
      out.push_back(line);
    }
    if (const OdString text = record.text(); !text.empty())
      out.push_back(formatText(L"%s at %d,%d: %s %d, %d, %06x", text, record.point().x, record.point().y,
                               state.font.face, state.font.height, state.font.orientation, state.textColor));
  }
  return out;
}

TEST(Metafile, BothFormsHoldTheSamePicture) {
  MetafileWriter picture({1000, 800});
  picture.polyline({{0, 0}, {10, -20}, {30, 40}}, RGB(255, 0, 0));
  picture.polygons({{{1, 1}, {5, 1}, {5, 5}}, {{2, 2}, {4, 2}, {4, 4}}}, RGB(0, 0, 255));
  picture.text({7, 8}, L"图A1", {20, 90, L"Arial", false, false, RGB(1, 2, 3)});
  // The angle of 90 comes back as 900, since metafile fonts count in tenths of a degree, and the
  // height as -20, the sign Windows uses for letter height without internal leading.
  const std::vector<OdString> expected{L"1000 x 800", L"0000ff 0,0 10,-20 30,40", L"ff0000 1,1 5,1 5,5",
                                       L"ff0000 2,2 4,2 4,4", L"图A1 at 7,8: Arial -20, 900, 030201"};
  EXPECT_EQ(seen(Metafile::readEnhanced(picture.enhanced()).get()), expected);
  EXPECT_EQ(seen(Metafile::readPlaceable(picture.placeable()).get()), expected);

  // A clipboard file: a text nobody asks for, then the picture behind its mapping.
  const std::string bits = picture.placeable().substr(22);
  const auto number = [](uint32_t value, size_t size) { return std::string(reinterpret_cast<char*>(&value), size); };
  const auto entry = [&](uint32_t format, size_t length, size_t from) {
    return number(format, 2) + number(uint32_t(length), 4) + number(uint32_t(from), 4) + std::string(79, '\0');
  };
  // An entry takes 2 + 4 + 4 + 79 = 89 bytes. Two of them behind the 4 bytes of the head end at
  // 182, where the one byte of text lies, so the picture starts at 183.
  const std::string clipboard = number(50000, 2) + number(2, 2) + entry(1, 1, 182) + entry(3, bits.size() + 8, 183) +
                                "x" + std::string(8, '\0') + bits;
  EXPECT_EQ(seen(Metafile::readClipboard(clipboard).get()), expected);
}

TEST(Metafile, ThinLinesKeepTheirWidth) {
  const OdString path = joinPath(temporaryFolder(), L"thin.emf");
  const auto canvas = Canvas::metafile(nativePath(path), 100, 100);
  const OdGePoint2d line[] = {{10, 10}, {50, 10}};
  // 0.18 mm at 96 pixels per inch are 0.68 pixels, or 10.2 units. Rounded to a whole pixel first,
  // the width would come out as 15.
  canvas->line(line, 0.18 / 25.4 * 96);
  ASSERT_TRUE(canvas->finish());
  std::string file;
  ASSERT_TRUE(readFile(path, file));
  MetafileState state;
  int width = 0;
  const auto picture = Metafile::readEnhanced(file);
  for (const MetafileRecord& record : picture->records()) {
    state.play(record);
    if (record.type == EMR_CREATEPEN || record.type == EMR_SELECTOBJECT) width = std::max(width, state.pen.width);
  }
  EXPECT_EQ(width, 10);  // 15 units per pixel
  removeFile(path);
}

// A wide line that crosses itself has no hole there.
TEST(Metafile, AreasTellHowTheyAreFilled) {
  MetafileWriter picture({100, 100});
  const std::vector<std::vector<CPoint>> area{{{1, 1}, {5, 1}, {5, 5}}};
  for (bool nonZero : {false, true, true, false}) picture.polygons(area, 0xFF, nonZero);
  const auto rule = [](char value) { return std::string{19, 0, 0, 0, 12, 0, 0, 0, value, 0, 0, 0}; };
  const std::string file = picture.enhanced();
  // Playing starts with the alternate rule, 1, so the first area needs no record and the winding
  // rule, 2, is set first. The third area repeats that rule, and it must not be written again.
  EXPECT_LT(file.find(rule(2)), file.find(rule(1)));
  EXPECT_EQ(file.rfind(rule(2)), file.find(rule(2)));
}

TEST(Metafile, AreasHaveNoOutlines) {
  MetafileWriter picture({100, 100});
  const std::vector<std::vector<CPoint>> area{{{1, 1}, {5, 1}, {5, 5}}};
  picture.polygons(area, 0xFF);
  // This line needs a visible pen, so the second area passes only if the empty pen is selected
  // again after it.
  picture.polyline({{0, 0}, {10, 20}}, 0);
  picture.polygons(area, 0xFF);
  for (const auto& file : {Metafile::readEnhanced(picture.enhanced()), Metafile::readPlaceable(picture.placeable())}) {
    MetafileState state;
    int areas = 0;
    for (const MetafileRecord& record : file->records()) {
      state.play(record);
      if (record.figures().empty() || !record.isClosed()) continue;
      ++areas;
      EXPECT_TRUE(state.pen.isNull());
    }
    EXPECT_EQ(areas, 2);
  }
}

TEST(Metafile, TextsKeepTheLettersOfAnyLanguage) {
  for (const wchar_t* text : {L"Größe über 7", L"Дом", L"Łódź", L"图纸"}) {
    MetafileWriter picture({100, 100});
    picture.text({0, 0}, text, {});
    EXPECT_TRUE(seen(Metafile::readPlaceable(picture.placeable()).get()).back().starts_with(text));
    EXPECT_TRUE(MetafileWriter::hasPageFor(text, L"Arial"));
  }
  EXPECT_FALSE(MetafileWriter::hasPageFor(L"Größe 图纸", L"Arial"));  // such texts are drawn as outlines
}

// Two pixels, red and clear: room for the first, then both, on white.
TEST(Metafile, ImagesLeaveWhatLiesBelowTheirHoles) {
  MetafileWriter picture({100, 100});
  Pixels pixels(2, 1);
  pixels.argb = {0xFFFF0000, 0};
  picture.image({10, 20}, {30, 15}, pixels);
  // Pixels are blue, green, red, and rows are padded to a multiple of four: 6 + 2 bytes. ORed onto
  // the ground, the first row whitens the red pixel's place and leaves the other alone; ANDed
  // after it, the second puts red there and again keeps the other. The lengths are given because
  // the strings contain zeros.
  const std::string room("\xFF\xFF\xFF\0\0\0\0\0", 8), both("\0\0\xFF\xFF\xFF\xFF\0\0", 8);
  for (const std::string& file : {picture.enhanced(), picture.placeable()}) {
    const size_t first = file.find(room);
    ASSERT_NE(first, file.npos);
    EXPECT_NE(file.find(both, first), file.npos);
  }
  int places = 0;
  const auto read = Metafile::readEnhanced(picture.enhanced());
  for (const MetafileRecord& record : read->records()) {
    if (record.type != EMR_STRETCHDIBITS) continue;
    ++places;
    // Bytes 24 and 28 of the record are the target's corner, 72 and 76 its width and height; both
    // passes must cover the same rectangle.
    EXPECT_EQ(std::vector({record.number(24), record.number(28), record.number(72), record.number(76)}),
              std::vector({10, 20, 30, 15}));
  }
  EXPECT_EQ(places, 2);
}

TEST(Metafile, DamagedFilesGiveWhatIsLeft) {
  MetafileWriter picture({100, 100});
  picture.polyline({{0, 0}, {10, 20}}, 0);
  EXPECT_FALSE(Metafile::readEnhanced("no picture"));
  EXPECT_FALSE(Metafile::readEnhanced(picture.placeable()));
  EXPECT_FALSE(Metafile::readPlaceable(picture.enhanced()));
  for (const std::string& whole : {picture.enhanced(), picture.placeable()}) {
    // Results are not compared, since a reader may return null or a part. The test is that reading
    // ends without a crash.
    for (size_t i = 0; i < whole.size(); ++i) {
      std::string cut = whole.substr(0, i), wrong = whole;
      wrong[i] = char(0xFF);
      for (const std::string& bytes : {cut, wrong}) {
        seen(Metafile::readEnhanced(bytes).get());
        seen(Metafile::readPlaceable(bytes).get());
      }
    }
  }
}

}  // namespace
