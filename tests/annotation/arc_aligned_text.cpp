#include "annotation/arc_aligned_text.h"

#include "annotation/remote_text.h"
#include "annotation/text_boxes.h"
#include "core/displayed_path.h"
#include "core/path.h"
#include "core/write_file.h"
#include "database/follow_up.h"
#include "entities/arc.h"
#include "entities/text.h"
#include "geometry/plane.h"
#include "tests/entities/drawing_test.h"

namespace {
// Letters by the angle of their middle on the arc and the direction of their feet, in degrees.
std::string standing(const OdDbArcAlignedText& text) {
  OdDbEntityArray pieces;
  text.explode(pieces);
  std::string all;
  for (const auto& piece : pieces) {
    const auto& letter = static_cast<const OdDbText&>(*piece);
    char word[64];
    snprintf(word, sizeof word, "%s@%.0f ", utf8(letter.textString()).c_str(), letter.rotation() * 180 / OdaPI);
    all += word;
  }
  return all;
}
}  // namespace

TEST(ArcAlignedText, DirectionsAndAlignments) {
  OdDbArcAlignedText::Values values;
  values.text = L"HXH";
  values.radius = 1000;
  values.textSize = 1;                                             // small letters on half a circle
  values.rightOffset = values.leftOffset = 500 * OdaPI / 2 - 0.5;  // fit leaves a quarter in the middle
  OdDbArcAlignedText text;
  const std::tuple<int, int, const char*> cases[] = {
      {OdDbArcAlignedText::kOutwardFromCenter, OdDbArcAlignedText::kFit, "H@45 X@0 H@315 "},
      {OdDbArcAlignedText::kInwardToTheCenter, OdDbArcAlignedText::kFit, "H@135 X@180 H@225 "},
      {OdDbArcAlignedText::kOutwardFromCenter, OdDbArcAlignedText::kCenter, "H@0 X@0 H@360 "},
      {OdDbArcAlignedText::kOutwardFromCenter, OdDbArcAlignedText::kLeft, "H@45 X@45 H@45 "},
  };
  for (auto [direction, alignment, expected] : cases) {
    values.direction = OdDbArcAlignedText::TextDirection(direction);
    values.alignment = OdDbArcAlignedText::TextAlignment(alignment);
    ASSERT_EQ(text.setValues(values), eOk);
    EXPECT_EQ(standing(text), expected);
  }
}

// Signs of "gdt" are wide, the letters that replace them are not.
TEST(ArcAlignedText, LettersKeepTheirWidth) {
  OdDbArcAlignedText text;
  OdDbArcAlignedText::Values values;
  values.text = L"i";
  values.radius = 100;
  values.textSize = 10;
  values.xScale = 2;
  for (const wchar_t* font : {L"", L"gdt.shx"}) {
    values.fontFile = font;
    text.setValues(values);
    OdDbEntityArray pieces;
    text.explode(pieces);
    const double factor = static_cast<const OdDbText&>(*pieces[0]).widthFactor();
    EXPECT_TRUE(*font ? factor > 6 : factor == 2) << factor;
  }
}

struct TextsInDrawings : DrawingTest {};

TEST_F(TextsInDrawings, ArcTextFollowsItsArc) {
  const OdDbObjectId arc = add(std::make_unique<OdDbArc>(OdGePoint3d(1, 2, 0), OdGeVector3d(0, 0, 1), 5, 0, 1));
  const OdDbObjectId text = add(std::make_unique<OdDbArcAlignedText>());
  ASSERT_EQ(open<OdDbArcAlignedText>(text, OdDb::kForWrite)->setArcId(arc), eOk);
  open<OdDbArc>(arc, OdDb::kForWrite)->setRadius(7);
  followUpNow(text.database());
  EXPECT_EQ(open<OdDbArcAlignedText>(text)->values().radius, 7);
  EXPECT_TRUE(open<OdDbArcAlignedText>(text)->values().center == OdGePoint3d(1, 2, 0));
}

TEST(RemoteText, ShowsTheFileOrItsSource) {
  const OdString path = makeTemporaryFile(L"txt");
  RText text;
  text.setStringContents(path);
  writeFile(path, "one\ntwo");
  EXPECT_EQ(text.shownText(), displayedPath(path));
  allow({{}, path});
  EXPECT_EQ(text.shownText(), L"one\ntwo");
  OdGeExtents3d box;
  ASSERT_EQ(text.getGeomExtents(box), eOk);
  EXPECT_NEAR(box.minPoint.y, -5.0 / 3, 0.1);
  removeFile(path);
  EXPECT_EQ(text.shownText(), displayedPath(path));
  text.setStringExpression(true);
  text.setStringContents(L"$(+,1,2) rooms");
  EXPECT_EQ(text.shownText(), L"3 rooms");
}

TEST(TextBoxes, KeepClearOfTheLetters) {
  OdDbText text({10, 10, 0}, L"HH", {}, 4, OdaPI2);
  std::vector<std::unique_ptr<OdGeCurve2d>> edges;
  ASSERT_TRUE(oddbCreateEdgesFromEntity(&text, OdGePlane::kXYPlane, true, edges));
  ASSERT_EQ(edges.size(), 4u);
  OdGeBoundBlock2d box;
  for (const auto& edge : edges) box.addExt(edge->orthoBoundBlock());
  EXPECT_NEAR(box.minPoint.x, 10 - 4 - 1, 1e-9);  // written upwards: the letters lie to the left
  EXPECT_NEAR(box.maxPoint.x, 10 + 1, 1e-9);
  OdDbArc arc;
  EXPECT_FALSE(oddbCreateEdgesFromEntity(&arc, OdGePlane::kXYPlane, true, edges));
}
