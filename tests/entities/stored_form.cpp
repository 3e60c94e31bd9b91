// One entity of each class through files and lists.
#include <filesystem>

#include "annotation/hatch.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "blocks/minsert_block.h"
#include "database/dictionary.h"
#include "database/entity_lists.h"
#include "database/filer.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/ellipse.h"
#include "entities/face.h"
#include "entities/helix.h"
#include "entities/line.h"
#include "entities/mline.h"
#include "entities/point.h"
#include "entities/polyline.h"
#include "entities/polyline2d.h"
#include "entities/polyline3d.h"
#include "entities/ray.h"
#include "entities/shape.h"
#include "entities/solid.h"
#include "entities/viewport.h"
#include "entities/xline.h"
#include "geometry/arc2d.h"
#include "geometry/ellipse2d.h"
#include "geometry/linear2d.h"
#include "geometry/nurbs2d.h"
#include "geometry/plane.h"
#include "tests/entities/drawing_test.h"

namespace {
// Fills a drawing with the entities that both tests walk through. The ids keep the order of
// creation, and the code relies on the last one being the block reference with an attribute.
struct StoredForm : DrawingTest {
  OdDbObjectIdArray ids;

  // Adds a copy, so SetUp can go on changing the same local object and add it again as a further
  // case.
  template <class T>
  void make(const T& entity) {
    ids.append(add(std::make_unique<T>(entity)));
  }

  void SetUp() override {
    setWorkingDatabase(&drawing);
    // Entities that lie in a plane are stored in coordinates of that plane. A normal off all axes
    // shows mistakes in the conversion that a plain z axis would hide.
    const OdGeVector3d tilted(1, 2, 3);
    const OdDbObjectId block = addBlock(L"Window");
    add(std::make_unique<OdDbCircle>(OdGePoint3d(), tilted, 2), block);

    make(OdDbLine({1, 2, 3}, {4, 5, 6}));
    // The angles are radians: from 5 to 7 the arc passes the full turn at 6.28, so its end has a
    // smaller angle than its start.
    make(OdDbArc({1, 2, 3}, tilted, 2, 5, 7));
    // With the normal turned down the x axis of the plane is reversed, so the center 1,2,3 is
    // stored as -1,2,-3.
    make(OdDbCircle({1, 2, 3}, -OdGeVector3d::kZAxis, 2));
    make(OdDbEllipse({1, 2, 3}, OdGeVector3d::kZAxis, {0, 4, 0}, 0.25, 1, 2));
    make(OdDbRay({1, 2, 3}, tilted));
    make(OdDbXline({1, 2, 3}, tilted));
    make(OdDbPoint({1, 2, 3}));
    make(OdDbSolid({0, 0, 1}, {4, 0, 1}, {0, 4, 1}, {4, 4, 1}));
    make(OdDbTrace({0, 0, 0}, {4, 0, 0}, {0, 4, 0}, {4, 4, 0}));
    make(OdDbFace({0, 0, 0}, {4, 0, 1}, {4, 4, 2}, {0, 4, 3}, true, false));
    make(OdDb2dPolyline(OdDb::k2dCubicPoly, {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}}, 7, true, 0.5, 0.5));
    make(OdDb2dPolyline(OdDb::k2dCurveFitPoly, {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}}));
    make(OdDb3dPolyline(OdDb::k3dSimplePoly, {{0, 0, 0}, {4, 0, 1}, {4, 4, 2}}, true));
    make(OdDbSpline({{0, 0, 0}, {5, 5, 0}, {10, 0, 0}}, {0, 1, 0}, {}));
    make(OdDbHelix());
    OdDbBlockReference uneven({1, 2, 3}, block);
    // Unequal factors, one of them negative, so that neither a swap nor a lost sign goes
    // unnoticed.
    uneven.setScaleFactors({1, -2, 3});
    make(uneven);
    OdDbMInsertBlock rows;
    rows.setBlockTableRecord(block);
    rows.setNumRows(3);
    rows.setRowSpacing(4);
    make(rows);

    OdDbPolyline bow(2);
    // Only the first vertex has a bulge and widths, so values that slip to the neighbor would
    // show.
    bow.addVertexAt(0, {0, 0}, 1, 0.1, 0.2);
    bow.addVertexAt(1, {2, 0});
    bow.setNormal(tilted);
    bow.setElevation(-2);
    bow.setThickness(3);
    bow.setPlinegen(true);
    make(bow);
    OdDbMline mline;
    mline.setStyle(drawing.getMLStyleDictionary()->getAt(L"Standard"));
    mline.appendSeg({0, 0, 0});
    mline.appendSeg({10, 0, 0});
    mline.appendSeg({10, 10, 0});
    make(mline);

    // Holds a control code, accented letters and Chinese ones, a mixture that no single-byte code
    // page can carry.
    OdDbText text({1, 2, 3}, L"%%c Größe 中文", drawing.textstyle(), 2.5, 0.5);
    text.setOblique(0.1);
    text.setWidthFactor(0.8);
    text.mirrorInX(true);
    text.setThickness(1);
    make(text);
    text.setNormal(tilted);
    // The modes come before the alignment point, which has no meaning for text that starts at the
    // left of its baseline.
    text.setHorizontalMode(OdDbText::kRight);
    text.setVerticalMode(OdDbText::kTop);
    text.setAlignmentPoint({7, 8, 9});
    make(text);
    OdDbMText lines;
    // A file splits long contents into pieces of 250 characters: these 611 become 250, 250 and
    // 111, and reading has to join them in order.
    lines.setContents(OdString(600, L'x') + L"\\P{\\C1;red}");
    lines.setTextStyle(drawing.textstyle());
    lines.setTextHeight(2);
    lines.setWidth(50);
    lines.setRotation(1);
    lines.setAttachment(OdDbMText::kBottomRight);
    lines.setBackgroundFill(true);
    lines.setBackgroundFillColor(OdCmColor(OdCmEntityColor(9, 8, 7)));
    make(lines);
    OdDbAttributeDefinition definition({1, 2, 3}, L"value", L"TAG", L"What?", drawing.textstyle());
    definition.setHeight(2);
    definition.setPreset(true);
    definition.setLockPositionInBlock(true);
    make(definition);
    // The definition goes in twice, first with a single line of text and then converted to the
    // form with several lines.
    definition.convertIntoMTextAttributeDefinition(true);
    make(definition);

    OdDbHatch hatch;
    // One edge of each kind that a boundary can have: line, circular arc, elliptical arc and
    // spline.
    OdDbHatch::Edges edges;
    edges.push_back(std::make_unique<OdGeLineSeg2d>(OdGePoint2d(0, 0), OdGePoint2d(4, 0)));
    edges.push_back(
        std::make_unique<OdGeCircArc2d>(OdGePoint2d(4, 2), 2, OdaPI2, OdaPI2 * 3, OdGeVector2d(0, 1), true));
    edges.push_back(
        std::make_unique<OdGeEllipArc2d>(OdGePoint2d(2, 4), OdGeVector2d(1, 0), OdGeVector2d(0, 1), 2, 1, 0, OdaPI));
    // Three control points of degree 2 need 3 + 2 + 1 = 6 knots. Three equal ones at each end make
    // the curve start and end on its outer control points.
    const OdGeKnotVector knots(OdGeDoubleArray{0, 0, 0, 1, 1, 1});
    edges.push_back(std::make_unique<OdGeNurbCurve2d>(2, knots, OdGePoint2dArray{{0, 4}, {-1, 2}, {0, 0}}));
    hatch.appendLoop(OdDbHatch::kExternal, edges, {1, 2, 3, 4});
    // The second loop is given by vertices and bulges instead of edges, which is stored in another
    // form.
    hatch.appendLoop(OdDbHatch::kDerived, {{1, 1}, {2, 1}, {2, 2}}, {0, 0.5, 0});
    hatch.appendSeedPoint({1.5, 1.2});
    make(hatch);
    // The same hatch is added again with a pattern in a tilted plane, and a third time with a
    // gradient.
    hatch.setPattern(OdDbHatch::kPreDefined, L"ANSI33");
    hatch.setPatternAngle(0.3);
    hatch.setPatternScale(2);
    hatch.setOriginPoint({1, 1});
    hatch.setNormal(tilted);
    hatch.setElevation(5);
    make(hatch);
    hatch.setGradient(0, L"CURVED");
    hatch.setGradientColors({OdCmColor(OdCmEntityColor(1, 2, 3)), OdCmColor()}, {0, 1});
    make(hatch);

    // The attribute is an object of its own that belongs to the reference. This entity has to stay
    // the last, since its id is fetched with ids.last() below and in the test of files.
    auto owner = std::make_unique<OdDbBlockReference>(OdGePoint3d(5, 5, 0), block);
    owner->appendAttribute(std::make_unique<OdDbAttribute>(OdGePoint3d(5, 6, 0), L"12", L"NUMBER"));
    ids.append(add(std::move(owner)));

    auto last = open<OdDbEntity>(ids.last(), OdDb::kForWrite);
    // Values other than the defaults, because a default may be left out of a file and its loss
    // wouldn't show.
    last->setColor(OdCmColor(OdCmEntityColor(1, 2, 3)));
    last->setLineWeight(OdDb::kLnWt211);
    last->setLinetypeScale(2.5);
    last->setTransparency(OdCmTransparency::fromPercent(50));
    last->setVisibility(OdDb::kInvisible);
  }
  // The drawing goes away with the fixture, so the working database must not keep pointing to it.
  void TearDown() override { setWorkingDatabase(nullptr); }
};

// All groups in words, without what differs between two objects that are alike.
std::string groupsOf(OdDbObjectId id) {
  std::string text;
  for (const OdResBuf& item : kvdbEntGetX(id)) {
    // Skips the entity's name, its handle and the references to owners and owned objects.
    if (item.type == -1 || item.type == 5 || item.type == 330 || item.type == 360) continue;
    text += std::to_string(item.type) + " ";
    if (auto* point = std::get_if<OdGePoint3d>(&item.value)) {
      text += sketch(*point);
    } else if (std::holds_alternative<double>(item.value)) {
      // Nine digits are enough to see a real change and few enough to hide the rounding of numbers
      // written as text.
      text += utf8(formatText(L"%.9g", item.real()));
    } else if (idOf(item)) {
      // An id belongs to one drawing, but a handle survives the file, so references are compared
      // by handle.
      text += utf8(idOf(item).handle().ascii());
    } else {
      // What has no text is written as an integer.
      text += item.text().empty() ? std::to_string(item.integer()) : utf8(item.text());
    }
    text += "\n";
  }
  return text;
}
}  // namespace

TEST_F(StoredForm, FilesKeepEverything) {
  const std::string file = std::filesystem::temp_directory_path() / "all.dxf";
  const OdString path = fromUtf8(file);
  // 16 digits keep the numbers almost exactly as they are in memory.
  ASSERT_EQ(drawing.dxfOut(path, 16, OdDb::k2018), eOk);
  // Made without default contents, since dxfIn supplies all of them.
  OdDbDatabase back(false);
  ASSERT_EQ(back.dxfIn(path), eOk);
  for (OdDbObjectId id : ids) {
    // Handles are kept in the file, so each one leads to the counterpart of the original. A wrong
    // class ends the test, as comparing the groups would then say little.
    const OdDbObjectId same = back.getOdDbObjectId(id.handle());
    ASSERT_EQ(same.objectClass(), id.objectClass());
    EXPECT_EQ(groupsOf(same), groupsOf(id));
    EXPECT_EQ(sketch(open<OdDbEntity>(same).get()), show(id));
  }
  auto reference = open<OdDbBlockReference>(back.getOdDbObjectId(ids.last().handle()));
  // The groups of a reference don't include its attributes, so these are looked at separately.
  ASSERT_EQ(reference->attributes().size(), 1u);
  EXPECT_EQ(reference->attributes()[0]->textString(), L"12");
  // The script's path is relative, so the test depends on being run from the directory that holds
  // tests. The status 0 means that the script accepted the file.
  EXPECT_EQ(std::system(("tests/database/audit.py " + file).c_str()), 0);
}

TEST_F(StoredForm, ListsMakeEqualEntities) {
  for (OdDbObjectId id : ids) {
    OdResBufList groups = kvdbEntGetX(id);
    // Name and handle belong to the original; the new entity gets its own.
    std::erase_if(groups, [](const OdResBuf& item) { return item.type == -1 || item.type == 5; });
    OdDbObjectId made;
    if (kvdbEntMake(groups, &made) != RTNORM) continue;  // those with parts of their own
    EXPECT_EQ(groupsOf(made), groupsOf(id));
  }
}
