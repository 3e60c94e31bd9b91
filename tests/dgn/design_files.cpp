#include <cmath>

#include "../editor/command_line.h"
#include "core/code_page.h"
#include "core/path.h"
#include "core/write_file.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/insertion_units.h"
#include "dgn/import.h"
#include "dgn/mapping.h"
#include "entities/arc.h"
#include "entities/ellipse.h"
#include "entities/polyline.h"
#include "entities/spatial_index.h"
#include "entities/spline.h"
#include "entities/text.h"
#include "graphics/page_file.h"
#include "graphics/pixels.h"

namespace {

// Writes flat design files of version 7: 1000 units of resolution to a sub unit, 10 of these to a master unit.
class DesignWriter {
 public:
  DesignWriter() {
    std::string settings(1536, '\0');
    settings[0] = '\x08';
    settings[1] = '\x09';
    putWord(settings, 2, 766);
    putLong(settings, 1112, 1000);
    putLong(settings, 1116, 10);
    settings.replace(1120, 4, "m dm");
    bytes_ = settings;
  }
  void line(double x0, double y0, double x1, double y1) {
    std::string e = element(3, 52);
    for (size_t i = 0; i < 4; ++i) putLong(e, 36 + 4 * i, stored(std::array{x0, y0, x1, y1}[i]));
    bytes_ += e;
  }
  void shape(std::initializer_list<OdGePoint2d> points) {
    std::string e = element(6, 38 + 8 * points.size());
    putWord(e, 36, int(points.size()));
    size_t at = 38;
    for (const OdGePoint2d& p : points) {
      putLong(e, at, stored(p.x));
      putLong(e, at + 4, stored(p.y));
      at += 8;
    }
    bytes_ += e;
  }
  void arc(double x, double y, double radius, double start, double sweep, double minor = 0) {
    std::string e = element(16, 80);
    putLong(e, 36, int64_t(start * 360000));
    putLong(e, 40, int64_t(std::abs(sweep) * 360000) | (sweep < 0 ? 0x80000000 : 0));
    putDouble(e, 44, radius * 10000);
    putDouble(e, 52, (minor > 0 ? minor : radius) * 10000);
    putDouble(e, 64, x * 10000);
    putDouble(e, 72, y * 10000);
    bytes_ += e;
  }
  void text(double x, double y, double height, const std::string& letters) {
    std::string e = element(17, 60 + (letters.size() + 1) / 2 * 2);
    for (size_t at : {38, 42}) putLong(e, at, int64_t(height * 10000 * 1000 / 6));
    putLong(e, 50, stored(x));
    putLong(e, 54, stored(y));
    e[58] = char(letters.size());
    e.replace(60, letters.size(), letters);
    bytes_ += e;
  }
  void cell(int name) {
    std::string e = element(2, 92);
    putWord(e, 38, name);
    bytes_ += e;
  }
  // Of the second degree, through its first and last pole.
  void spline(std::initializer_list<OdGePoint2d> poles) {
    std::string e = element(27, 46);
    putWord(e, 40, 1);
    putWord(e, 42, int(poles.size()));
    bytes_ += e;
    shape(poles);
    bytes_[bytes_.size() - 38 - 8 * poles.size() + 1] = 21;
  }
  // Another file, enlarged and turned by 90 degrees: its point 1,0 is here at x,y.
  void reference(const std::string& file, double x, double y, double scale) {
    std::string e = element(5, 300);
    e[0] = 9;
    putWord(e, 36, int(file.size()));
    e.replace(38, file.size(), file);
    putLong(e, 188, stored(1));
    putDouble(e, 200 + 8, -1);
    putDouble(e, 200 + 24, 1);
    putDouble(e, 200 + 64, 1);
    putDouble(e, 272, scale);
    putLong(e, 280, stored(x));
    putLong(e, 284, stored(y));
    bytes_ += e;
  }
  void other(int type) { bytes_ += element(type, 40); }
  OdString save(const wchar_t* name = L"test.dgn") {
    const OdString path = temporaryFolder() + name;
    writeFile(path, bytes_ + "\xFF\xFF");
    return path;
  }
  void openCells(int count) {  // each within the one before; none tells where it ends
    for (int i = 0; i < count; ++i) {
      cell(1600);
      bytes_[bytes_.size() - 92] |= char(i ? 128 : 0);
    }
  }
  int level = 3, color = 2, weight = 4, style = 3;

 private:
  static int64_t stored(double value) { return std::lround(value * 10000); }
  std::string element(int type, size_t size) const {
    std::string e(size, '\0');
    e[0] = char(level);
    e[1] = char(type);
    putWord(e, 2, int(size / 2 - 2));
    e[34] = char(style | weight << 3);
    e[35] = char(color);
    return e;
  }
  static void putWord(std::string& e, size_t at, int value) {
    e[at] = char(value);
    e[at + 1] = char(value >> 8);
  }
  static void putLong(std::string& e, size_t at, int64_t value) {
    putWord(e, at, int(value >> 16));
    putWord(e, at + 2, int(value));
  }
  static void putDouble(std::string& e, size_t at, double value) {
    int exponent = 0;
    const double fraction = std::frexp(std::abs(value), &exponent);
    uint64_t bits =
        value == 0 ? 0
                   : uint64_t(exponent + 128) << 55 | (uint64_t(std::ldexp(fraction, 56)) & ((uint64_t(1) << 55) - 1));
    if (value < 0) bits |= uint64_t(1) << 63;
    for (size_t i = 0; i < 4; ++i) putWord(e, at + 2 * i, int(bits >> (48 - 16 * i)));
  }
  std::string bytes_;
};

using DesignFiles = CommandLine;

TEST_F(DesignFiles, BecomeDrawings) {
  DesignWriter file;
  file.line(0, 0, 10, 5);
  file.shape({{0, 0}, {4, 0}, {4, 3}, {0, 0}});
  file.arc(1, 2, 3, 90, -90);
  file.text(7, 8, 2.5, "Hall");
  file.spline({{0, 0}, {2, 4}, {6, 4}, {8, 0}});
  file.arc(90, 20, 6, 10, 100, 3);
  MappingSetup mapping;
  mapping.add(MappingSetup::kLayers, {L"Level 3", L"Walls"});
  mapping.add(MappingSetup::kColors, {L"2", L"5"});
  DgnLeftOut skipped{-1};
  const auto drawing = drawingFromDgn(file.save(), {}, &mapping, skipped);
  ASSERT_TRUE(drawing);
  EXPECT_EQ(skipped.elements, 0);
  EXPECT_EQ(drawing->insunits(), OdDb::kUnitsMeters);
  std::vector<OdDbObjectId> ids;
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(drawing->getModelSpaceId())->newIterator()) ids.push_back(id);
  ASSERT_EQ(ids.size(), 6u);
  const auto path = open<OdDbPolyline>(ids[1]);
  ASSERT_TRUE(path);
  EXPECT_EQ(path->numVerts(), 3);
  EXPECT_TRUE(path->isClosed());
  EXPECT_EQ(path->layer(), L"Walls");
  EXPECT_EQ(path->colorIndex(), 5);
  EXPECT_EQ(path->linetype(), L"DGN3");
  const auto arc = open<OdDbArc>(ids[2]);
  ASSERT_TRUE(arc);
  EXPECT_NEAR(arc->radius(), 3, 1e-9);
  EXPECT_NEAR(arc->startAngle(), 0, 1e-9);
  EXPECT_NEAR(arc->endAngle(), OdaPI / 2, 1e-9);
  const auto text = open<OdDbText>(ids[3]);
  ASSERT_TRUE(text);
  EXPECT_EQ(text->textString(), L"Hall");
  EXPECT_NEAR(text->height(), 2.5, 1e-3);
  EXPECT_TRUE(text->position().distanceTo({7, 8, 0}) < 1e-4);
  const auto spline = open<OdDbSpline>(ids[4]);
  ASSERT_TRUE(spline);
  OdGePoint3d middle;
  EXPECT_EQ(spline->getPointAtParam(0.5, middle), eOk);
  EXPECT_TRUE(middle.distanceTo({4, 4, 0}) < 1e-4);
  const auto ellipse = open<OdDbEllipse>(ids[5]);
  ASSERT_TRUE(ellipse);
  OdGePoint3d start;
  EXPECT_EQ(ellipse->getStartPoint(start), eOk);
  EXPECT_TRUE(start.distanceTo({90 + 6 * std::cos(OdaPI / 18), 20 + 3 * std::sin(OdaPI / 18), 0}) < 1e-6);
}

TEST_F(DesignFiles, TellWhatIsLeftOutAndNumberCellsOfOneName) {
  DesignWriter file;
  for (int i = 0; i < 3; ++i) file.cell(1600);         // "A"
  for (int type : {27, 21, 37, 66}) file.other(type);  // a spline, its numbers, a tag, what a program keeps
  DgnLeftOut skipped;
  const auto drawing = drawingFromDgn(file.save(), {}, nullptr, skipped);
  ASSERT_TRUE(drawing);
  EXPECT_EQ(skipped.elements, 2);
  for (const wchar_t* name : {L"A", L"A_2", L"A_3"}) EXPECT_TRUE(drawing->getBlockTable()->has(name)) << name;
}

TEST_F(DesignFiles, HoldTextsInTheCodePageOfTheLanguage) {
  DesignWriter file;
  file.text(0, 0, 1,
            "10\x96"
            "20 \x80");
  file.text(0, 0, 1,
            std::string("\xFF\xFD"
                        "A\0\xD0\xD6",
                        6));  // two bytes for a letter
  const OdString path = file.save();
  for (const auto& [language, texts] : {std::pair{"", L"10–20 €|AÖÐ"}, {"zh", L"A中"}}) {
    setSessionLanguage(language);
    DgnLeftOut skipped;
    const auto drawing = drawingFromDgn(path, {}, nullptr, skipped);
    OdString found;
    for (OdDbObjectId id : open<OdDbBlockTableRecord>(drawing->getModelSpaceId())->newIterator())
      found += open<OdDbText>(id)->textString() + L"|";
    EXPECT_NE(found.find(texts), found.npos) << utf8(found);
  }
  setSessionLanguage("");
}

TEST_F(DesignFiles, ThatAreDamagedOrOfOtherVersionsAreRefused) {
  DgnFileInfo info;
  EXPECT_FALSE(info.read(L"missing.dgn"));
  const OdString other = temporaryFolder() + L"other.dgn", damaged = temporaryFolder() + L"damaged.dgn";
  writeFile(other, "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1");
  EXPECT_FALSE(info.read(other));
  DesignWriter file;
  file.shape({{0, 0}, {4, 0}, {4, 3}});
  std::string bytes;
  readFile(file.save(), bytes);
  bytes[1536 + 36] = bytes[1536 + 37] = '\x7F';  // more points than there are
  writeFile(damaged, bytes.substr(0, bytes.size() - 1));
  DgnLeftOut skipped;
  EXPECT_TRUE(drawingFromDgn(damaged, {}, nullptr, skipped));
  writeFile(damaged, bytes.substr(0, 700));  // within the settings
  EXPECT_FALSE(info.read(damaged));
  file.openCells(30000);
  EXPECT_TRUE(drawingFromDgn(file.save(), {}, nullptr, skipped));
}

TEST_F(DesignFiles, ArePagesWhoseLevelsAndPartsAreDrawnAlone) {
  DesignWriter file;
  file.style = 0;
  file.line(0, 0, 100, 0);
  file.line(0, 0, 0, 100);
  file.line(0, 100, 100, 100);
  file.level = 7;
  file.line(100, 0, 100, 100);
  const auto pages = openPages(designReader, file.save());
  ASSERT_TRUE(pages);
  const auto inkAt = [&](int x, int y, const std::vector<bool>& levelsOn, PageLook look = {}) {
    Pixels pixels(201, 201);
    EXPECT_TRUE(pages->draw(0, levelsOn, pixels, look));
    int ink = 0;  // lines may lie between two pixels
    for (int i = -1; i <= 1; ++i) ink += int(pixels.at(x + i, y) >> 24);
    return ink;
  };
  EXPECT_TRUE(inkAt(1, 100, {}) && inkAt(199, 100, {}));
  EXPECT_TRUE(inkAt(1, 100, {true, false}) && !inkAt(199, 100, {true, false}));
  PageLook lowerRight;
  lowerRight.columns = lowerRight.rows = 2;
  lowerRight.column = lowerRight.row = 1;
  EXPECT_TRUE(!inkAt(1, 100, {}, lowerRight) && inkAt(199, 100, {}, lowerRight));
}

TEST_F(DesignFiles, MappingsAreKept) {
  MappingSetups setups;
  setups.load();
  ASSERT_EQ(setups.setups.size(), 1u);
  MappingSetup mine = setups.setups[0];
  mine.name = L"Mine";
  mine.description = L" with blanks ";
  mine.isBuiltIn = false;
  EXPECT_TRUE(mine.add(MappingSetup::kLayers, {L"Level 1", L"A"}));
  EXPECT_FALSE(mine.add(MappingSetup::kLayers, {L"LEVEL 1", L"B"}));
  setups.setups.push_back(mine);
  ASSERT_TRUE(setups.save());
  MappingSetups again;
  again.load();
  const MappingSetup* read = again.find(L"MINE");
  ASSERT_TRUE(read);
  EXPECT_EQ(read->description, L" with blanks ");
  EXPECT_EQ(read->find(MappingSetup::kLayers, L"level 1")->dwg, L"A");
  EXPECT_EQ(read->tables[MappingSetup::kLineweights].size(), 34u);
  again.remove(L"Mine");
  again.save();
}

// References are converted to blocks or attached as underlays, and placed as in the design.
TEST_F(DesignFiles, BringWhatTheyReferTo) {
  DesignWriter inner, outer;
  inner.line(1, 0, 4, 0);
  const OdString part = inner.save(L"part.dgn");
  outer.reference("C:\\jobs\\part.dgn", 10, 20, 2);
  outer.reference("test.dgn", 0, 0, 1);  // the file itself
  outer.reference("missing.dgn", 0, 0, 1);
  document->database()->setInsunits(OdDb::kUnitsMeters);
  DgnImportRequest request;
  ASSERT_TRUE(request.fileInfo.read(outer.save()));
  request.options.importType = DgnImportOptions::kMergeInserted;
  const auto extents = [&] { return extentsOf(document->database()->getModelSpaceId()); };
  for (int mode : {DgnImportOptions::kOverwrite, DgnImportOptions::kAsUnderlays}) {
    request.options.referenceMode = mode;
    ASSERT_TRUE(importDgnAndPlace(request));
    EXPECT_TRUE(wasShown(L"to 2 other files")) << utf8(shown);
    const OdGeExtents3d box = extents();
    EXPECT_NEAR(box.minPoint.x, 10, 0.1) << mode;
    EXPECT_NEAR(box.minPoint.y, 20, 0.1) << mode;
    EXPECT_NEAR(box.maxPoint.y, 26, 0.1) << mode;
    for (OdDbObjectId id : open<OdDbBlockTableRecord>(document->database()->getModelSpaceId())->newIterator())
      open<OdDbEntity>(id, OdDb::kForWrite)->erase();
  }
  removeFile(part);
}

}  // namespace
