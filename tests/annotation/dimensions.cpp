/*
 * Checks dimensions, multileaders' hold on dimension blocks and tolerance frames, from the text of
 * a measurement to the files they are written to. Tests of text call the formatting functions with
 * a bare style record. Tests of layout explode a dimension that is in no drawing and compare the
 * parts. The others add a dimension to the fixture's drawing and look at the block that holds its
 * picture, which they follow through undo, cloning, erasing, regeneration and DXF. Expected
 * numbers rest on the default style, with arrowheads and letters of 2.5, unless a test changes it.
 */
#include <regex>

#include "annotation/angular_dimension.h"
#include "annotation/dimension_text.h"
#include "annotation/feature_control_frame.h"
#include "annotation/linear_dimension.h"
#include "annotation/multileader.h"
#include "annotation/ordinate_dimension.h"
#include "annotation/radial_dimension.h"
#include "blocks/block_contents.h"
#include "core/file_bytes.h"
#include "core/path.h"
#include "core/write_file.h"
#include "database/entity_lists.h"
#include "database/filer.h"
#include "database/id_mapping.h"
#include "database/objects_of_class.h"
#include "entities/mtext.h"
#include "entities/solid.h"
#include "entities/text.h"
#include "geometry/plane.h"
#include "tests/entities/drawing_test.h"

namespace {

using Point = OdGePoint3d;

// The first point stays where the constructor puts it, which the expected layouts show to be x =
// 0. So `across(20)` measures 20, with its line at a height of 10. The result belongs to the
// caller and to no database until it is added.
std::unique_ptr<OdDbRotatedDimension> across(double width, double height = 10) {
  auto dimension = std::make_unique<OdDbRotatedDimension>();
  dimension->setXLine2Point({width, 0, 0});
  dimension->setDimLinePoint({width / 2, height, 0});
  return dimension;
}

// Where the text stands, then the lines that are parallel to the X axis, and which way the arrowheads point.
std::string layoutOf(const OdDbDimension& dimension) {
  // For `across(20)` the result is "text 10.0,11.9 2.5-17.5 <0 >20": the centre of the text, the
  // line between the arrowheads, then each arrowhead with the x of its tip. Extension lines stand
  // upright, so none of the branches below lists them.
  OdDbEntityArray parts;
  dimension.explode(parts);
  std::string text, all;
  char item[64];
  for (const auto& part : parts) {
    OdGeExtents3d box;
    part->getGeomExtents(box);
    // The text is kept apart and put first, so its place in the result does not depend on when
    // `explode` returns it. The other items keep the order of `explode`.
    if (castTo<OdDbMText>(part.get())) {
      snprintf(item, sizeof item, "text %.1f,%.1f", box.center().x, box.center().y);
      text = item;
    } else if (auto* arrow = castTo<OdDbSolid>(part.get())) {
      Point back, tip;
      // Corner 0 lies at the back of the arrowhead and corner 2 at its tip, so comparing their x
      // gives the direction.
      arrow->getPointAt(0, back);
      arrow->getPointAt(2, tip);
      snprintf(item, sizeof item, " %s%.0f", back.x < tip.x ? ">" : "<", tip.x);
      all += item;
    } else if (box.maxPoint.y - box.minPoint.y < 1e-9) {
      snprintf(item, sizeof item, " %.1f-%.1f", box.minPoint.x, box.maxPoint.x);
      all += item;
    }
  }
  return text + all;
}

// The working database is shared by the whole process. `before` is initialised ahead of the
// constructor's body, so it still holds the previous database, which the destructor puts back for
// the tests that follow.
struct Dimensions : DrawingTest {
  OdDbDatabase* before = workingDatabase();
  Dimensions() { setWorkingDatabase(&drawing); }
  ~Dimensions() override { setWorkingDatabase(before); }
  // The ids come in the order of the block, so two results are equal only if the same objects are
  // still there in the same order. The dimension must already have its block.
  std::vector<OdDbObjectId> partsOf(OdDbObjectId id) {
    std::vector<OdDbObjectId> parts;
    const OdDbObjectId block = open<OdDbDimension>(id)->dimBlockId();
    for (OdDbObjectId part : open<OdDbBlockTableRecord>(block)->newIterator()) parts.push_back(part);
    return parts;
  }
};

}  // namespace

TEST_F(Dimensions, TextsOfMeasurements) {
  using Settings = OdDbDimStyleTableRecord;
  // `set` changes a fresh style, `value` is what was measured. With nothing set there are two
  // decimals and no trailing zeros: 12.345 becomes 12.35, and 7 stays 7.
  const struct {
    std::function<void(Settings&)> set;
    double value;
    const wchar_t* expected;
  } cases[] = {
      {[](Settings&) {}, 12.345, L"12.35"},
      {[](Settings& s) {
         // A DIMZIN of 0 keeps trailing zeros, hence 12,50 and not 12,5.
         s.setDimzin(0);
         s.setDimdsep(',');
       },
       12.5, L"12,50"},
      {[](Settings& s) { s.setDimrnd(0.25); }, 12.345, L"12.25"},
      {[](Settings& s) { s.setDimpost(L"~<> mm"); }, 7, L"~7 mm"},
      {[](Settings& s) { s.setDimpost(L" mm"); }, 7, L"7 mm"},
      {[](Settings& s) {
         // Architectural units count inches: 14.5 is one foot and 2.5 inches. One "decimal" means
         // halves here, and DIMFRAC 2 writes the fraction in line instead of stacking it.
         s.setDimlunit(4);
         s.setDimdec(1);
         s.setDimfrac(2);
       },
       14.5, L"1'-2 1/2\""},
      {[](Settings& s) {
         // Two "decimals" of a fraction mean quarters, so 0.25 becomes 1/4. Without a DIMFRAC of 2
         // it is stacked with \S, at the full height of the letters.
         s.setDimlunit(5);
         s.setDimdec(2);
       },
       2.25, L"2{\\H1x;\\S1/4;}"},
      {[](Settings& s) {
         // The smaller unit is used only where DIMZIN drops leading zeros. It does not here, so
         // 0.25 stays in the main unit despite the suffix and factor.
         s.setDimmzs(L"cm");
         s.setDimmzf(100);
       },
       0.25, L"0.25"},
      {[](Settings& s) {
         // 12 is 4 for leading zeros plus 8 for trailing ones. Now 0.25 counts as less than one
         // unit and becomes 0.25 * 100 = 25.
         s.setDimmzs(L"cm");
         s.setDimmzf(100);
         s.setDimzin(12);
       },
       0.25, L"25cm"},
      {[](Settings& s) {
         // 5 is not below one, so the measurement stays in the main unit and its tolerance does
         // too, although 0.1 alone would be small enough for centimetres.
         s.setDimmzs(L"cm");
         s.setDimzin(12);
         s.setDimtol(true);
         s.setDimtp(0.1);
         s.setDimtm(0.1);
       },
       5, L"5\u00B10.1"},
      // Their suffix takes the place of the usual one.
      {[](Settings& s) {
         // The measurement gives 0.96 * 100 = 96 and its tolerance 0.01 * 100 = 1. The alternate
         // value is 0.96 * 0.5 = 0.48, so 48, with a tolerance of 0.005, so 0.5. Only the "m"
         // behind the placeholder gives way to "cm"; the prefix and the \X stay.
         s.setDimpost(L"ca. <>m\\X");
         s.setDimmzs(L"cm");
         s.setDimzin(12);
         s.setDimtol(true);
         s.setDimtp(0.01);
         s.setDimtm(0.01);
         s.setDimalt(true);
         s.setDimaltf(0.5);
         s.setDimapost(L"m");
         s.setDimaltz(12);
         s.setDimalttz(8);
         s.setDimaltmzs(L"cm");
       },
       0.96, L"ca. 96\u00B11cm\\X[48\u00B10.5cm]"},
      {[](Settings& s) {
         // The limits are 0.96 + 0.1 and 0.96 - 0.1. The upper one is above one, so both stay in
         // metres, even though 0.86 alone would be written in centimetres.
         s.setDimpost(L"m");
         s.setDimmzs(L"cm");
         s.setDimzin(12);
         s.setDimlim(true);
         s.setDimtp(0.1);
         s.setDimtm(0.1);
       },
       0.96, L"{\\H1x;\\S1.06^ 0.86;}m"},
      {[](Settings& s) {
         // Equal deviations are joined behind one plus-minus sign; the next case has unequal ones,
         // which are stacked.
         s.setDimtol(true);
         s.setDimtp(0.1);
         s.setDimtm(0.1);
       },
       5, L"5\u00B10.1"},
      {[](Settings& s) {
         s.setDimtol(true);
         s.setDimtp(0.2);
         s.setDimtm(0.1);
       },
       5, L"5{\\A0;\\H1x;\\S+0.2^ -0.1;}"},
      {[](Settings& s) {
         // Inside a stack a bare slash would start a fraction of its own, so the slashes of 1/2
         // and 1/4 are escaped in the tolerance but not in the measurement.
         s.setDimlunit(5);
         s.setDimdec(2);
         s.setDimtol(true);
         s.setDimtp(0.5);
         s.setDimtm(0.25);
       },
       2.25, L"2{\\H1x;\\S1/4;}{\\A0;\\H1x;\\S+1\\/2^ -1\\/4;}"},
      {[](Settings& s) {
         // Limits take the place of the measurement: 5 + 0.2 above 5 - 0.1.
         s.setDimlim(true);
         s.setDimtp(0.2);
         s.setDimtm(0.1);
       },
       5, L"{\\H1x;\\S5.2^ 4.9;}"},
      {[](Settings& s) {
         // The brackets in DIMAPOST mark the place of the alternate value, and what follows them
         // ends up inside the brackets of the text. The value is 5 * 0.5, with three decimals and
         // its zeros kept.
         s.setDimalt(true);
         s.setDimaltf(0.5);
         s.setDimapost(L"[]\"");
       },
       5, L"5 [2.500\"]"},
      {[](Settings& s) {
         // \X starts the part below the dimension line. The alternate value, 5 * 2, goes behind it
         // without the blank that parts the two on a single line.
         s.setDimalt(true);
         s.setDimaltf(2);
         s.setDimpost(L"<>mm\\X");
       },
       5, L"5mm\\X[10.000]"},
  };
  for (const auto& c : cases) {
    // A new record for each case, so that no setting leaks into the next one.
    Settings settings;
    c.set(settings);
    EXPECT_EQ(measuredText(settings, Measured::kLength, c.value), c.expected);
  }
  Settings settings;
  // The prefix given by the caller is only a default: a DIMPOST with a prefix of its own, as in
  // the next check, replaces it.
  EXPECT_EQ(measuredText(settings, Measured::kLength, 3, L"R"), L"R3");
  settings.setDimpost(L"rad <>");
  EXPECT_EQ(measuredText(settings, Measured::kLength, 3, L"R"), L"rad 3");
  settings = {};
  settings.setDimadec(1);
  // Angles are passed in radians: pi / 8 is 22.5 degrees. In degrees and minutes, as below, the
  // half degree becomes 30'.
  EXPECT_EQ(measuredText(settings, Measured::kAngle, OdaPI / 8), L"22.5\u00B0");
  settings.setDimaunit(1);
  settings.setDimadec(2);
  EXPECT_EQ(measuredText(settings, Measured::kAngle, OdaPI / 8), L"22\u00B030'");
}

// A few thousand letters of a file would fill all memory.
TEST_F(Dimensions, RepeatTheirNumberOnlyWithinReason) {
  OdString own;
  for (int i = 0; i < 10000; ++i) own += L"<>";
  // Replacing each of the 10000 placeholders by 300 digits would give three million characters.
  EXPECT_LT(dimensionText(own, OdString(std::wstring(300, L'1'))).size(), 100000u);
  OdDbDimStyleTableRecord settings;
  settings.setDimpost(own);
  // The same limit must hold for a suffix from the style, and here far more tightly, as the
  // measurement is a single digit.
  EXPECT_LT(measuredText(settings, Measured::kLength, 5).size(), 100u);
}

// Arrowheads are 2.5 long, letters 2.5 high; "mmm" keeps the text at one width whatever is measured.
TEST_F(Dimensions, TextAndArrowsFindTheirPlaces) {
  // At a width of 20 both arrowheads fit inside and the line runs between them, from 2.5 to 17.5.
  // At 5 they alone would fill the space, so they move outside and point inwards, each with a tail
  // 2.5 long behind it. The text centre lies 1.875 from the line at 10, half a letter of 1.25 and
  // a gap of 0.625: 11.9 above it and 8.1 below, once rounded.
  const struct {
    double width;
    std::function<void(OdDbRotatedDimension&)> set;
    const char* expected;
  } cases[] = {
      {20, [](auto&) {}, "text 10.0,11.9 2.5-17.5 <0 >20"},
      {20, [](auto& d) { d.setDimtad(4); }, "text 10.0,8.1 2.5-17.5 <0 >20"},
      {20, [](auto& d) { d.setDimsd1(true); }, "text 10.0,11.9 10.0-17.5 >20"},
      {5, [](auto& d) { d.setDimensionText(L"1"); }, "text 2.5,11.9 0.0-5.0 >0 -5.0--2.5 <5 7.5-10.0"},
      {5,
       [](auto& d) {
         // Without DIMTOFL nothing is drawn between the extension lines when the arrowheads are
         // outside, so the 0.0-5.0 of the case before is missing.
         d.setDimensionText(L"1");
         d.setDimtofl(false);
       },
       "text 2.5,11.9 >0 -5.0--2.5 <5 7.5-10.0"},
      {5,
       [](auto& d) {
         // DIMSOXD leaves out what would lie outside the extension lines, so the arrowheads and
         // their tails go and only the inner line remains.
         d.setDimensionText(L"1");
         d.setDimsoxd(true);
       },
       "text 2.5,11.9 0.0-5.0"},
      {20, [](auto& d) { d.setArrowFlipped(1, true); }, "text 10.0,11.9 2.5-20.0 <0 <20 22.5-25.0"},
      {20,
       [](auto& d) {
         // A tick size other than 0 replaces the arrowheads by strokes, which are neither solids
         // nor horizontal and so are not listed. The line then runs 2 beyond each extension line,
         // from -2 to 22.
         d.setDimtsz(1);
         d.setDimdle(2);
       },
       "text 10.0,11.9 -2.0-22.0"},
      {20,
       [](auto& d) {
         // A DIMSCALE of 0 must not shrink everything to nothing: the layout is the same as in the
         // case before, at the default scale.
         d.setDimtsz(1);
         d.setDimdle(2);
         d.setDimscale(0);
       },
       "text 10.0,11.9 -2.0-22.0"},
  };
  for (const auto& c : cases) {
    auto dimension = across(c.width);
    c.set(*dimension);
    EXPECT_EQ(layoutOf(*dimension), c.expected);
  }
}

TEST_F(Dimensions, ShowWhatTheirExtendedDataSay) {
  auto plain = across(20), framed = across(20);
  framed->setInspection(true);
  OdGeExtents3d before, after, expected;
  plain->getGeomExtents(before);
  framed->getGeomExtents(expected);
  // The inspection frame is kept in the extended data of this application. Copying the data alone,
  // without `setInspection`, must therefore give the plain dimension the same frame and the same
  // height.
  plain->setXData(framed->xData(L"TARN_DIMENSION"));
  plain->getGeomExtents(after);
  EXPECT_GT(after.maxPoint.y, before.maxPoint.y);
  EXPECT_NEAR(after.maxPoint.y, expected.maxPoint.y, 1e-9);

  plain->setDimtol(true);
  plain->setDimtp(12.5);
  plain->setDimtm(0.25);
  // `formatMeasurement` returns the whole contents of the text, including the \A1; that centres it
  // vertically, which `measuredText` does not add.
  const auto contents = [&] {
    OdString text;
    plain->formatMeasurement(text, 20);
    return text;
  };
  EXPECT_EQ(contents(), L"\\A1;20{\\A0;\\H1x;\\S+12.5^ -0.25;}");
  // With this value the upper number, which has one decimal less than the lower, is followed by
  // two blanks. The tolerances set above still show, so data of one application must leave the
  // overrides kept under another alone.
  plain->setXData({{1001, L"ACAD_DSTYLE_DIMTALN"}, {1070, 392}, {1070, 1}});
  EXPECT_EQ(contents(), L"\\A1;20{\\A0;\\H1x;\\S+12.5  ^ -0.25;}");
}

TEST_F(Dimensions, TextsAreReadFromTheOtherSide) {
  for (const bool isOther : {false, true}) {
    auto dimension = across(20);
    dimension->setDimtxtdirection(isOther);
    OdDbEntityArray parts;
    dimension->explode(parts);
    for (const auto& part : parts) {
      const auto* text = castTo<OdDbMText>(part.get());
      // Lines and arrowheads are let through; only the text has a direction to check.
      EXPECT_TRUE(!text || text->direction().x == (isOther ? -1 : 1));
    }
  }
}

TEST_F(Dimensions, MeasureWhatTheyAreFor) {
  auto slanted = across(3);
  // The points are 3 apart in x and 4 in y. A rotated dimension measures along its own direction,
  // so it gives 3, then 4 after a quarter turn. DIMLFAC multiplies what is measured, hence 40.
  slanted->setXLine2Point({3, 4, 0});
  EXPECT_NEAR(slanted->measurement(), 3, 1e-9);
  slanted->setRotation(OdaPI2);
  EXPECT_NEAR(slanted->measurement(), 4, 1e-9);
  slanted->setDimlfac(10);
  EXPECT_NEAR(slanted->measurement(), 40, 1e-9);

  OdDbAlignedDimension aligned;
  aligned.setXLine2Point({3, 4, 0});
  aligned.setDimLinePoint({0, 5, 0});
  // An aligned dimension measures the straight distance instead: the root of 3 * 3 + 4 * 4.
  EXPECT_NEAR(aligned.measurement(), 5, 1e-9);

  // Each sector between two crossing lines, by the place of the arc.
  OdDb2LineAngularDimension angle;
  angle.setXLine1End({10, 0, 0});
  angle.setXLine2End({10, 10, 0});
  // The lines cross at the origin, at 0 and 45 degrees, and extend both ways. The arc points lie
  // at about 11, 90, 191 and 281 degrees, one in each sector, so opposite sectors give the same
  // angle.
  const std::pair<Point, double> sectors[] = {{{5, 1, 0}, 45}, {{0, 5, 0}, 135}, {{-5, -1, 0}, 45}, {{1, -5, 0}, 135}};
  for (const auto& [arc, degrees] : sectors) {
    angle.setArcPoint(arc);
    EXPECT_NEAR(angle.measurement() * 180 / OdaPI, degrees, 1e-9);
  }
  OdDb3PointAngularDimension corner;
  corner.setXLine1Point({10, 0, 0});
  corner.setXLine2Point({0, 10, 0});
  // With three points there are only two choices, the angle that holds the arc point or the rest
  // of the circle: 90 degrees here, 270 once the point moves to the other side.
  corner.setArcPoint({5, 5, 0});
  EXPECT_NEAR(corner.measurement(), OdaPI2, 1e-9);
  corner.setArcPoint({-5, -5, 0});
  EXPECT_NEAR(corner.measurement(), OdaPI * 1.5, 1e-9);

  OdDbOrdinateDimension ordinate;
  ordinate.setOrigin({1, 1, 0});
  ordinate.setDefiningPoint({4, 6, 0});
  ordinate.setLeaderEndPoint({4, 9, 0});
  // Measured from the origin of the dimension, not of the drawing: 4 - 1 along x and, below, 6 - 1
  // along y.
  EXPECT_NEAR(ordinate.measurement(), 3, 1e-9);
  ordinate.useYAxis();
  EXPECT_NEAR(ordinate.measurement(), 5, 1e-9);
  // The axes turn with it.
  ordinate.transformBy(OdGeMatrix3d::rotation(OdaPI2, OdGeVector3d::kZAxis));
  // After the quarter turn the points lie at (-1, 1) and (-6, 4). Against the axes of the drawing
  // the y distance would now be 3.
  EXPECT_NEAR(ordinate.measurement(), 5, 1e-9);
}

TEST_F(Dimensions, OverridesAgreeHoweverTheyAreWritten) {
  const OdDbObjectId id = add(across(20));
  auto dimension = open<OdDbDimension>(id, OdDb::kForWrite);
  dimension->setDimtmove(2);
  // An override is a pair, the group code of the variable (279 is DIMTMOVE) and its value, between
  // braces behind DSTYLE.
  const OdResBufList written{{1001, L"ACAD"}, {1000, L"DSTYLE"}, {1002, L"{"}, {1070, 279}, {1070, 2}, {1002, L"}"}};
  EXPECT_EQ(dimension->xData(L"ACAD"), written);
  // Group 41 is the arrow size and 342 the arrow block, which is given by name here instead of by
  // handle.
  ASSERT_EQ(dimension->setXData({{1001, L"ACAD"},
                                 {1000, L"DSTYLE"},
                                 {1002, L"{"},
                                 {1070, 41},
                                 {1040, 4.0},
                                 {1070, 342},
                                 {1005, L"Dot"},
                                 {1002, L"}"}}),
            eOk);
  // The new list replaces the old one as a whole, so DIMTMOVE falls back to the value of the
  // style.
  EXPECT_EQ(dimension->dimtmove(), 0);
  EXPECT_EQ(dimension->dimasz(), 4);
  EXPECT_EQ(dimension->getDimblk(), L"Dot");
  OdDbDimStyleTableRecord record;
  // The record holds the style with the overrides already applied to it.
  dimension->getDimstyleData(record);
  EXPECT_EQ(record.dimasz(), 4);
  // An application name with nothing behind it removes its data, and the style's 2.5 counts again.
  dimension->setXData({{1001, L"ACAD"}});
  EXPECT_EQ(dimension->dimasz(), 2.5);
  dimension->setDimstyleData(record);
  // Size and block of the arrow differ, which makes two pairs. With the name, DSTYLE and the two
  // braces that is eight items.
  EXPECT_EQ(dimension->xData(L"ACAD").size(), 8u);  // only what differs from the style
}

TEST_F(Dimensions, TheBlockFollowsAndIsNobodyElses) {
  OdDbObjectId id;
  step([&] { id = add(across(20)); });
  const std::vector<OdDbObjectId> parts = partsOf(id);
  // The text, two arrowheads, the dimension line and two extension lines.
  ASSERT_EQ(parts.size(), 6u);
  const OdDbObjectId block = open<OdDbDimension>(id)->dimBlockId();

  step([&] { open<OdDbRotatedDimension>(id, OdDb::kForWrite)->setXLine2Point({30, 0, 0}); });
  EXPECT_EQ(partsOf(id), parts);  // the same objects, with new shapes
  OdGeExtents3d box;
  open<OdDbEntity>(id)->getGeomExtents(box);
  EXPECT_NEAR(box.maxPoint.x, 30, 1e-6);
  // Drawing it again also moves this point to the end of the dimension line above the second
  // point; `across` had put it at (10, 10).
  EXPECT_TRUE(open<OdDbRotatedDimension>(id)->dimLinePoint() == Point(30, 10, 0));
  // Undo takes back the last step, and the picture has to return along with the point that was
  // changed.
  drawing.undoSteps(1);
  box = {};
  open<OdDbEntity>(id)->getGeomExtents(box);
  EXPECT_NEAR(box.maxPoint.x, 20, 1e-6);

  OdDbIdMapping mapping;
  OdDbObjectIdArray ids;
  ids.append(id);
  ASSERT_EQ(drawing.deepCloneObjects(ids, drawing.getModelSpaceId(), mapping), eOk);
  const OdDbObjectId copy = mapping.find(id);
  // If the copy shared the block, a change or an erasure of one dimension would show in the other.
  EXPECT_NE(open<OdDbDimension>(copy)->dimBlockId(), block);
  EXPECT_EQ(partsOf(copy).size(), 6u);

  auto style = open<OdDbDimStyleTableRecord>(drawing.dimstyle());
  EXPECT_TRUE(style->hasPersistentReactor(id));
  open<OdDbEntity>(id, OdDb::kForWrite)->erase();
  // The block and the style's link to the dimension go with it when it is erased, and both return
  // when it is unerased below.
  EXPECT_TRUE(block.isErased());
  EXPECT_FALSE(style->hasPersistentReactor(id));
  open<OdDbEntity>(id, OdDb::kForWrite, kOpenErased)->erase(false);
  EXPECT_FALSE(block.isErased());
  EXPECT_TRUE(style->hasPersistentReactor(id));
}

// A file may say of the user's own symbols that they are the picture of a dimension.
TEST_F(Dimensions, TakeNoBlockFromAFileThatSomethingElseShows) {
  const OdDbObjectId id = add(across(20)), block = open<OdDbDimension>(id)->dimBlockId();
  // The multileader shows the dimension's own block as its content, so the block has a second
  // user.
  auto made = std::make_unique<OdDbMLeader>();
  MLeaderLook look = made->look();
  look.content = MLeaderLook::kBlock;
  look.block = block;
  made->setLook(look);
  const OdDbObjectId note = add(std::move(made));
  const OdString path = makeTemporaryFile(L"dxf");
  // In the first round the multileader is in the file and the block must outlive the dimension. In
  // the second it is gone, and erasing the dimension takes the block along.
  for (bool isShared : {true, false}) {
    ASSERT_EQ(drawing.dxfOut(path, 16, OdDb::k2018), eOk);
    OdDbDatabase back(false);
    ASSERT_EQ(back.dxfIn(path), eOk);
    // Handles survive the file, so the objects are found again by those they have in the drawing.
    open<OdDbEntity>(back.getOdDbObjectId(id.handle()), OdDb::kForWrite)->erase();
    EXPECT_EQ(back.getOdDbObjectId(block.handle()).isErased(), !isShared);
    // Erased in the source drawing, so that the next file is written without it.
    if (isShared) open<OdDbEntity>(note, OdDb::kForWrite)->erase();
  }
  removeFile(path);
}

TEST_F(Dimensions, AChangedStyleShowsWhenTheDrawingIsRegenerated) {
  const OdDbObjectId id = add(across(20));
  open<OdDbDimStyleTableRecord>(drawing.dimstyle(), OdDb::kForWrite)->setDimtxt(5);
  // The first text in the block counts; 0 would mean that there is none.
  const auto height = [&] {
    for (OdDbObjectId part : partsOf(id)) {
      if (auto text = open<OdDbMText>(part)) return text->textHeight();
    }
    return 0.0;
  };
  // Changing the style alone leaves the block as it was. Regenerating draws it again, and opening
  // the dimension for reading is enough for that.
  EXPECT_EQ(height(), 2.5);
  open<OdDbEntity>(id)->regenerate();
  EXPECT_EQ(height(), 5);
}

// Their style gets the units of the drawing while it is read, where there are such units.
TEST_F(Dimensions, OfTheOldestFilesStayAsTheyWereDrawn) {
  const OdString path = makeTemporaryFile(L"dxf");
  // An R12 file whose style has no values, and whose dimension comes with a picture in block *D0:
  // a text "3500" that is 250 high. The header has 0 for both the units and their precision.
  writeFile(
      path,
      "0\nSECTION\n2\nHEADER\n9\n$ACADVER\n1\nAC1009\n9\n$LUNITS\n70\n0\n9\n$LUPREC\n70\n0\n0\nENDSEC\n"
      "0\nSECTION\n2\nTABLES\n0\nTABLE\n2\nDIMSTYLE\n0\nDIMSTYLE\n2\nSTANDARD\n0\nENDTAB\n0\nENDSEC\n"
      "0\nSECTION\n2\nBLOCKS\n0\nBLOCK\n2\n*D0\n70\n1\n0\nTEXT\n10\n0\n20\n0\n40\n250\n1\n3500\n0\nENDBLK\n0\nENDSEC\n"
      "0\nSECTION\n2\nENTITIES\n0\nDIMENSION\n2\n*D0\n3\nSTANDARD\n11\n1700\n21\n90\n14\n3500\n0\nENDSEC\n0\nEOF\n");
  OdDbDatabase back(false);
  ASSERT_EQ(back.dxfIn(path), eOk);
  removeFile(path);
  const OdDbObjectId id = objectsOfClass(back, OdDbDimension::desc()).at(0);
  open<OdDbEntity>(id)->regenerate();
  // The precision of 0 is taken over from the header, but 0 is no valid kind of unit, so the style
  // stays with decimal units, 2.
  EXPECT_TRUE(open<OdDbDimension>(id)->dimdec() == 0 && open<OdDbDimension>(id)->dimlunit() == 2);
  // Had regenerating drawn the dimension anew, there would be an `OdDbMText` of the style's height
  // here.
  const auto text = open<OdDbText>(partsOf(id).at(0));
  EXPECT_TRUE(text && text->height() == 250);
}

TEST_F(Dimensions, WithoutAStyleInTheirFileLookAsItsHeaderSays) {
  // Either the dimension names no style, or it names one that the file does not define. In both
  // cases the style it ends up with must carry the header's scale of 100.
  for (const std::string style : {"", "3\nPLAN\n"}) {
    const OdString path = makeTemporaryFile(L"dxf");
    writeFile(path,
              "0\nSECTION\n2\nHEADER\n9\n$ACADVER\n1\nAC1009\n9\n$DIMSCALE\n40\n100\n0\nENDSEC\n"
              "0\nSECTION\n2\nENTITIES\n0\nDIMENSION\n" +
                  style + "14\n3500\n0\nENDSEC\n0\nEOF\n");
    OdDbDatabase back(false);
    ASSERT_EQ(back.dxfIn(path), eOk);
    removeFile(path);
    const auto dimension = open<OdDbDimension>(objectsOfClass(back, OdDbDimension::desc()).at(0));
    EXPECT_EQ(open<OdDbDimStyleTableRecord>(dimension->dimensionStyle())->dimscale(), 100) << style;
    EXPECT_EQ(dimension->dimscale(), 100) << style;
  }
}

TEST_F(Dimensions, StayReadableWhenMirroredOrTurned) {
  const OdGeMatrix3d half = OdGeMatrix3d::rotation(OdaPI, OdGeVector3d::kZAxis);
  const OdGeMatrix3d mirror = OdGeMatrix3d::mirroring(OdGePlane(Point(), OdGeVector3d::kXAxis));
  // Both matrices take x = 10 to x = -10 and would turn the text's direction to -X if it simply
  // followed them.
  for (const OdGeMatrix3d& matrix : {half, mirror}) {
    auto dimension = across(20);
    ASSERT_EQ(dimension->transformBy(matrix), eOk);
    EXPECT_NEAR(dimension->measurement(), 20, 1e-9);
    OdDbEntityArray parts;
    dimension->explode(parts);
    for (const auto& part : parts) {
      auto* text = castTo<OdDbMText>(part.get());
      EXPECT_TRUE(!text || text->direction() == OdGeVector3d::kXAxis);
    }
    EXPECT_NEAR(dimension->textPosition().x, -10, 1e-6);
  }
}

TEST_F(Dimensions, MovedTextTakesTheLineAlongOrNot) {
  const struct {
    int move;
    // With a DIMTMOVE of 0 the line follows the text at the usual distance: 25 - 1.875 = 23.125.
    // With 1 and 2 it stays at 10 and only the text moves.
    double line, text;  // their heights
  } cases[] = {{0, 23.125, 25}, {1, 10, 25}, {2, 10, 25}};
  for (const auto& c : cases) {
    auto dimension = across(20);
    dimension->setDimtmove(c.move);
    dimension->setTextPosition({10, 25, 0});
    // The position counts only once the dimension is told to use it instead of the default place.
    dimension->useSetTextPosition();
    dimension->recomputeDimBlock();
    EXPECT_NEAR(dimension->dimLinePoint().y, c.line, 1e-6) << c.move;
    EXPECT_NEAR(dimension->textPosition().y, c.text, 1e-6) << c.move;
  }
}

TEST_F(Dimensions, ComeBackFromFilesOfEachKind) {
  // One dimension of each class, with at least one property beyond the defaults, so that a field
  // lost on the way shows up in the comparison below.
  std::vector<std::unique_ptr<OdDbDimension>> all;
  auto linear = across(20);
  linear->setOblique(1);
  linear->setDimasz(4);
  linear->setInspection(true);
  linear->setArrowFlipped(0, true);
  linear->setJogSymbolOn(true);
  linear->setJogSymbolPosition({5, 10, 0});
  all.push_back(std::move(linear));
  auto aligned = std::make_unique<OdDbAlignedDimension>();
  aligned->setXLine2Point({3, 4, 0});
  aligned->setDimLinePoint({0, 5, 0});
  aligned->setDimensionText(L"a <> b");
  all.push_back(std::move(aligned));
  auto lines = std::make_unique<OdDb2LineAngularDimension>();
  lines->setXLine1End({10, 0, 0});
  lines->setXLine2End({10, 10, 0});
  lines->setArcPoint({5, 1, 0});
  all.push_back(std::move(lines));
  auto corner = std::make_unique<OdDb3PointAngularDimension>();
  corner->setXLine1Point({10, 0, 0});
  corner->setXLine2Point({0, 10, 0});
  corner->setArcPoint({5, 5, 0});
  all.push_back(std::move(corner));
  auto arc = std::make_unique<OdDbArcDimension>();
  arc->setXLine1Point({10, 0, 0});
  arc->setXLine2Point({0, 10, 0});
  arc->setArcPoint({15, 15, 0});
  all.push_back(std::move(arc));
  auto radius = std::make_unique<OdDbRadialDimension>();
  radius->setChordPoint({10, 0, 0});
  radius->extendAlong(1, 2, {0, 0, 1});
  all.push_back(std::move(radius));
  auto diameter = std::make_unique<OdDbDiametricDimension>();
  diameter->setChordPoint({10, 0, 0});
  diameter->setFarChordPoint({-10, 0, 0});
  all.push_back(std::move(diameter));
  auto jogged = std::make_unique<OdDbRadialDimensionLarge>();
  jogged->setChordPoint({50, 0, 0});
  jogged->setOverrideCenter({20, 5, 0});
  jogged->setJogPoint({30, 2, 0});
  all.push_back(std::move(jogged));
  auto ordinate = std::make_unique<OdDbOrdinateDimension>();
  ordinate->setDefiningPoint({4, 6, 0});
  ordinate->setLeaderEndPoint({4, 19, 0});
  all.push_back(std::move(ordinate));

  std::vector<OdDbObjectId> ids;
  for (auto& dimension : all) {
    dimension->setDatabaseDefaults(&drawing);
    // The drawing takes ownership here, so the pointers in `all` are empty afterwards and only the
    // ids are used.
    ids.push_back(add(std::move(dimension)));
  }
  const OdString path = makeTemporaryFile(L"dxf");
  // The 2018 version has to stay last: the check of the raw text after the loop reads the file
  // that remains.
  for (OdDb::DwgVersion version : {OdDb::kR12, OdDb::k2000, OdDb::k2018}) {
    ASSERT_EQ(drawing.dxfOut(path, 16, version), eOk);
    // The script is found by a relative path, so the tests must run from the root of the sources.
    // Any exit code but 0 counts as a bad file.
    EXPECT_EQ(std::system(("tests/database/audit.py " + nativePath(path.c_str())).c_str()), 0) << version;
    EXPECT_TRUE(drawing.getSymbolTable(drawing.getRegAppTableId())->has(L"TARN_DIMENSION"));
    // R12 files are only audited; the comparison of classes and measurements is for the newer
    // versions.
    if (version == OdDb::kR12) continue;
    OdDbDatabase back(false);
    ASSERT_EQ(back.dxfIn(path), eOk);
    for (OdDbObjectId id : ids) {
      auto before = open<OdDbDimension>(id), after = open<OdDbDimension>(back.getOdDbObjectId(id.handle()));
      ASSERT_TRUE(after) << utf8(before->isA()->name());
      EXPECT_EQ(after->isA(), before->isA());
      EXPECT_NEAR(after->measurement(), before->measurement(), 1e-9);
      OdDbEntityArray old, now;
      before->explode(old);
      auto again = cloneOf(*after);  // without the block: drawn from what was read
      again->explode(now);
      // Comparing what is drawn catches lost settings that do not change the measurement, such as
      // the arrow size or the jog.
      EXPECT_EQ(sketch(now), sketch(old)) << utf8(before->isA()->name());
    }
  }
  // Other programs expect the start of the line first, then the jog and the point on the arc.
  std::string file;
  ASSERT_TRUE(readFile(path, file));
  std::erase(file, '\r');
  EXPECT_NE(file.find("AcDbRadialDimensionLarge\n 13\n20.0\n 23\n5.0\n 33\n0.0\n 14\n30.0\n"), file.npos);
  removeFile(path);
}

TEST_F(Dimensions, TolerancesStandInBoxes) {
  OdDbFcf tolerance;
  // %%v ends a field and the line break starts a new row: j, 0.1, an empty field and A in the
  // first, B in the second.
  tolerance.setText(L"{\\Fgdt;j}%%v0.1%%v%%vA\nB");
  const auto parts = [&] {
    OdDbEntityArray all;
    tolerance.explode(all);
    return all;
  };
  std::vector<std::string> texts;
  int edges = 0;
  for (const auto& part : parts()) {
    auto* text = castTo<OdDbMText>(part.get());
    // Both branches have to be of type void, as `push_back` returns nothing, hence the cast around
    // the count.
    text ? texts.push_back(utf8(text->text())) : void(++edges);
  }
  EXPECT_EQ(texts, (std::vector<std::string>{"j", "0.1", "A", "B"}));  // an empty field has no box
  EXPECT_EQ(edges, 6);
  OdGeExtents3d before, after;
  tolerance.getGeomExtents(before);
  tolerance.transformBy(OdGeMatrix3d::mirroring(OdGePlane(Point(), OdGeVector3d::kXAxis)));
  tolerance.getGeomExtents(after);
  EXPECT_TRUE(tolerance.direction() == OdGeVector3d::kXAxis);  // still readable, on the other side
  // Mirroring at x = 0 makes the former right edge the left one.
  EXPECT_NEAR(after.minPoint.x, -before.maxPoint.x, 1e-6);
}

TEST_F(Dimensions, CanBeMadeFromLists) {
  const OdDbObjectId id = add(across(20)), block = open<OdDbDimension>(id)->dimBlockId();
  OdResBufList list = kvdbEntGet(id);
  // Group 75 is the flag that flips the second arrowhead. The result must match the layout that
  // `setArrowFlipped(1, true)` gives.
  const auto flag = std::ranges::find(list, 75, &OdResBuf::type);
  ASSERT_NE(flag, list.end());
  flag->value = int64_t(1);
  OdDbObjectId made;
  ASSERT_EQ(kvdbEntMake(list, &made), RTNORM);
  EXPECT_EQ(layoutOf(*open<OdDbDimension>(made)), "text 10.0,11.9 2.5-20.0 <0 <20 22.5-25.0");
  // The list was taken from a dimension that already has a block, but the new dimension must get
  // its own.
  EXPECT_NE(open<OdDbDimension>(made)->dimBlockId(), block);
}

TEST_F(Dimensions, ArcLengthsAcrossZeroEndWithinACircle) {
  auto arc = std::make_unique<OdDbArcDimension>();
  arc->setXLine1Point({0, -10, 0});
  arc->setXLine2Point({0, 10, 0});
  // The arc runs from 270 degrees through 0 to 90, so its end is the smaller number. They must be
  // written as 1.5 and 0.5 pi, not as 2.5 pi or a negative angle.
  arc->setArcPoint({15, 0, 0});
  add(std::move(arc));
  const OdString path = makeTemporaryFile(L"dxf");
  ASSERT_EQ(drawing.dxfOut(path, 16, OdDb::k2018), eOk);
  // A named string, because the matches point into it and are read after the search.
  const std::string file(FileBytes(path).all());
  std::smatch angles;
  // `[^]*?` runs over line ends, but no further than the first group 70 that is followed by 40 and
  // 41, the two angles.
  const std::regex pattern(R"(AcDbArcDimension\s+13\s[^]*?\s70\s+\d\s+40\s+(\S+)\s+41\s+(\S+))");
  ASSERT_TRUE(std::regex_search(file, angles, pattern));
  EXPECT_NEAR(std::stod(angles[1]), 1.5 * OdaPI, 1e-9);
  EXPECT_NEAR(std::stod(angles[2]), 0.5 * OdaPI, 1e-9);
}
