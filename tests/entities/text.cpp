// Texts, texts of several lines, attributes.
#include "entities/text.h"

#include <gtest/gtest.h>

#include "blocks/attribute.h"
#include "core/path.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/filer.h"
#include "database/objects_of_class.h"
#include "database/styles/text_style.h"
#include "entities/mtext.h"
#include "geometry/plane.h"
#include "graphics/text_shape.h"
#include "graphics/text_style.h"

namespace {
const OdGePoint3d anchor(10, 20, 0);

std::unique_ptr<OdDbText> text(const wchar_t* letters = L"Typo", double rotation = 0) {
  return std::make_unique<OdDbText>(anchor, letters, OdDbObjectId(), 2, rotation);
}
double widthOf(const wchar_t* letters) {
  OdGiTextStyle style;
  style.textSize = 2;
  return measureText(style, letters).end.x;
}
}  // namespace

TEST(DbText, PositionFollowsTheAlignmentPoint) {
  const double width = widthOf(L"Typo");
  const std::tuple<OdDbText::HorizontalMode, OdDbText::VerticalMode, double, double> modes[] = {
      {OdDbText::kCenter, OdDbText::kBaseline, -width / 2, 0},
      {OdDbText::kRight, OdDbText::kTop, -width, -2},
      {OdDbText::kLeft, OdDbText::kVerticalMiddle, 0, -1},
  };
  for (auto [horizontal, vertical, x, y] : modes) {
    for (double angle : {0.0, OdaPI2}) {
      auto sample = text(L"Typo", angle);
      sample->setHorizontalMode(horizontal);
      sample->setVerticalMode(vertical);
      sample->setAlignmentPoint(anchor);
      OdGeVector3d offset = OdGeVector3d(x, y, 0).rotateBy(angle, OdGeVector3d::kZAxis);
      EXPECT_TRUE(sample->position() == anchor + offset) << x << ' ' << y;
    }
  }
}

// Also in attributes and blocks, which no regeneration reaches one by one.
TEST(DbText, PositionFollowsTheFontOfTheStyle) {
  OdDbDatabase drawing;
  auto sample = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)->appendOdDbEntity(text());
  sample->setTextStyle(drawing.textstyle());
  sample->setHorizontalMode(OdDbText::kRight);
  sample->setAlignmentPoint(anchor);
  const OdGePoint3d before = sample->position();
  open<OdDbTextStyleTableRecord>(drawing.textstyle(), OdDb::kForWrite)->setFont(L"DejaVu Sans", false, false, 0, 0);
  EXPECT_FALSE(sample->position().isEqualTo(before));
  EXPECT_NEAR(sample->position().x, anchor.x - measureText(sample->drawnStyle(), L"Typo").end.x, 1e-9);
}

TEST(DbText, FitAndAlignedReachFromPointToPoint) {
  for (auto mode : {OdDbText::kFit, OdDbText::kAligned}) {
    auto sample = text();
    sample->setHorizontalMode(mode);
    sample->setAlignmentPoint(anchor + OdGeVector3d(0, 30, 0));
    EXPECT_NEAR(sample->rotation(), OdaPI2, 1e-12);
    EXPECT_NEAR(measureText(sample->drawnStyle(), L"Typo").end.x, 30, 1e-9);
    EXPECT_EQ(sample->height() == 2, mode == OdDbText::kFit);
  }
}

TEST(DbText, StaysReadableWhenMirrored) {
  for (const OdGeVector3d& across : {OdGeVector3d(1, 0, 0), OdGeVector3d(0, 1, 0), OdGeVector3d(1, -1, 0)}) {
    const OdGeMatrix3d mirror = OdGeMatrix3d::mirroring(OdGePlane({3, 4, 0}, across));
    auto sample = text(L"Typo", 0.3);
    sample->setHorizontalMode(OdDbText::kRight);
    sample->setAlignmentPoint(anchor);
    const OdGePoint3d middle = mirror * sample->middle();
    ASSERT_EQ(sample->transformBy(mirror), eOk);
    EXPECT_TRUE(sample->middle().isEqualTo(middle, OdGeTol(1e-9)));
    EXPECT_TRUE(sample->normal() == OdGeVector3d::kZAxis);
    EXPECT_FALSE(sample->isMirroredInX());
    EXPECT_LT(std::abs(std::remainder(sample->rotation(), Oda2PI)), 1.6);
  }
}

// Where MIRRTEXT asks for it the letters are mirrored too: every corner moves with its letter.
TEST(DbText, MirroredLetters) {
  OdDbDatabase drawing;
  drawing.setHeaderVar(L"MIRRTEXT", OdResBuf(RTSHORT, 1));
  auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
  auto sample = space->appendOdDbEntity(text(L"Typo", 0.3));
  OdGePoint3dArray before, after;
  sample->getBoundingPoints(before);
  const OdGeMatrix3d mirror = OdGeMatrix3d::mirroring(OdGePlane({3, 4, 0}, OdGeVector3d(1, 0.2, 0)));
  ASSERT_EQ(sample->transformBy(mirror), eOk);
  sample->getBoundingPoints(after);
  EXPECT_TRUE(sample->isMirroredInX());
  EXPECT_TRUE(after[1].isEqualTo(mirror * before[0], OdGeTol(1e-9)));
  EXPECT_TRUE(after[2].isEqualTo(mirror * before[3], OdGeTol(1e-9)));
}

TEST(DbText, UnevenScaleKeepsTheLetterShapes) {
  auto sample = text(L"H", 0.5);
  sample->setOblique(0.2);
  OdGeExtents3d before, after;
  const OdGeMatrix3d stretch = OdGeMatrix3d::scaling(OdGeScale3d(3, 1, 1));
  auto corner = [&](double x, double y) {  // of the slanted capital, in the world
    const OdGiTextStyle style = sample->drawnStyle();
    const double along = (x + y * std::tan(style.obliquingAngle)) * style.xScale * style.textSize;
    return sample->position() + OdGeVector3d(along, y * style.textSize, 0).rotateBy(sample->rotation(), {0, 0, 1});
  };
  const OdGePoint3d top = stretch * corner(0, 1), right = stretch * corner(1, 0);
  ASSERT_EQ(sample->transformBy(stretch), eOk);
  EXPECT_TRUE(corner(0, 1).isEqualTo(top, OdGeTol(1e-9)));
  EXPECT_TRUE(corner(1, 0).isEqualTo(right, OdGeTol(1e-9)));
}

TEST(DbMText, BoxHangsFromItsAttachment) {
  OdDbMText sample;
  sample.setContents(L"two lines\\Pof text");
  sample.setTextHeight(2);
  sample.setRotation(0.4);
  const OdGeVector3d x = sample.direction(), y = sample.normal().crossProduct(x);
  const double width = sample.actualWidth(), height = sample.actualHeight();
  EXPECT_GT(width, 0);
  for (int a = 1; a <= 9; ++a) {
    sample.setAttachment(OdDbMText::AttachmentPoint(a));
    sample.setLocation(anchor);
    OdGePoint3dArray box;
    sample.getBoundingPoints(box);
    const OdGePoint3d bottomLeft = anchor - x * (width * ((a - 1) % 3) / 2) - y * (height * (2 - (a - 1) / 3) / 2);
    EXPECT_TRUE(box[2].isEqualTo(bottomLeft, OdGeTol(1e-9))) << a;
  }
}

TEST(DbMText, ExplodesIntoRuns) {
  OdDbMText sample;
  sample.setTextHeight(1);
  sample.setColorIndex(5);
  sample.setContents(L"plain {\\C1;red}\\P\\Lnext\\l \\S1/2;");
  std::wstring joined;
  sample.explodeFragments([&](const OdDbMTextFragment& f) {
    joined += f.text + (f.endsLine ? L"|" : L"·");
    return true;
  });
  EXPECT_EQ(joined, L"plain ·red|next· ·1·2|");
  OdDbEntityArray pieces;
  ASSERT_EQ(sample.explode(pieces), eOk);
  ASSERT_EQ(pieces.size(), 7u);  // and the bar of the fraction
  EXPECT_EQ(pieces[1]->colorIndex(), 1);
  EXPECT_EQ(pieces[2]->colorIndex(), 5);
  EXPECT_EQ(static_cast<OdDbText&>(*pieces[2]).textString(), L"%%unext");
  EXPECT_FALSE(castTo<OdDbText>(pieces[6].get()));
  sample.setContents(std::wstring(mostLettersShown + 1, L'w'));  // the last ones would be lost
  EXPECT_NE(sample.explode(pieces), eOk);
}

TEST(DbAttribute, TakesOverItsDefinition) {
  OdDbAttributeDefinition definition(anchor, L"value", L"A_LONG_TAG", L"Prompt");
  definition.setHeight(2);
  definition.setHorizontalMode(OdDbText::kRight);
  definition.setAlignmentPoint(anchor);
  definition.setInvisible(true);
  definition.setLockPositionInBlock(true);
  definition.setColorIndex(3);
  OdDbAttribute attribute;
  const OdGeMatrix3d placed = OdGeMatrix3d::translation({5, 0, 0}) * OdGeMatrix3d::scaling(2);
  ASSERT_EQ(attribute.setAttributeFromBlock(&definition, placed), eOk);
  EXPECT_EQ(attribute.tag(), L"A_LONG_TAG");
  EXPECT_EQ(attribute.textString(), L"value");
  EXPECT_EQ(attribute.height(), 4);
  EXPECT_EQ(attribute.colorIndex(), 3);
  EXPECT_TRUE(attribute.isInvisible() && attribute.lockPositionInBlock());
  EXPECT_TRUE(attribute.alignmentPoint() == placed * anchor);
  // The value, not the tag, ends at the alignment point.
  EXPECT_NEAR(attribute.alignmentPoint().x - attribute.position().x, 2 * widthOf(L"value"), 1e-9);
}

TEST(DbAttribute, OfSeveralLines) {
  OdDbAttribute attribute(anchor, L"one", L"TAG");
  attribute.setHeight(2);
  ASSERT_EQ(attribute.convertIntoMTextAttribute(true), eOk);
  auto lines = attribute.getMTextAttribute();
  lines->setContents(L"one\\Ptwo");
  lines->setAttachment(OdDbMText::kTopCenter);
  ASSERT_EQ(attribute.setMTextAttribute(std::move(lines)), eOk);
  EXPECT_EQ(attribute.textString(), L"one\\Ptwo");
  EXPECT_EQ(attribute.horizontalMode(), OdDbText::kCenter);
  attribute.transformBy(OdGeMatrix3d::translation({1, 0, 0}));
  EXPECT_TRUE(attribute.getMTextAttribute()->location() == anchor + OdGeVector3d(1, 0, 0));
  attribute.transformBy(OdGeMatrix3d::mirroring(OdGePlane({}, {0, 1, 0})));
  EXPECT_TRUE(attribute.getMTextAttribute()->location() == attribute.alignmentPoint())
      << "files of old versions hold this";
  attribute.convertIntoMTextAttribute(false);
  EXPECT_FALSE(attribute.getMTextAttribute());
}

TEST(DbMText, BackgroundsOutliveFilesThatHaveNone) {
  OdDbDatabase drawing;
  auto text = std::make_unique<OdDbMText>();
  text->setContents(L"Kitchen");
  text->setTextHeight(2);
  text->setShowBorders(true);
  text->setBackgroundFill(true);
  text->setBackgroundScaleFactor(2);
  text->setBackgroundFillColor(OdCmColor(OdCmEntityColor(9, 8, 7)));
  text->setXData({{1001, L"ACAD"}, {1000, L"of another"}});
  open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)->appendOdDbEntity(std::move(text));
  const OdString path = makeTemporaryFile(L"text.dxf");
  for (OdDb::DwgVersion version : {OdDb::k2000, OdDb::k2004, OdDb::k2018}) {
    ASSERT_EQ(drawing.dxfOut(path, 16, version), eOk);
    OdDbDatabase back(false, true);
    ASSERT_EQ(back.dxfIn(path), eOk);
    const auto read = open<OdDbMText>(objectsOfClass(back, OdDbMText::desc())[0]);
    OdCmColor color;
    double scale = 0;
    read->getBackgroundFillColor(color);
    read->getBackgroundScaleFactor(scale);
    EXPECT_TRUE(read->backgroundFillOn()) << version;
    EXPECT_EQ(color.rgb(), 0x090807u);
    EXPECT_EQ(scale, 2);
    EXPECT_EQ(read->xData(L"ACAD"), (OdResBufList{{1001, L"ACAD"}, {1000, L"of another"}}));
  }
  removeFile(path);
}
