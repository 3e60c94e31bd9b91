// Common properties: copies between entities, addresses, hidden layers.
#include "annotation/hyperlink.h"
#include "blocks/block_reference.h"
#include "database/styles/layer_record.h"
#include "database/styles/text_style.h"
#include "entities/line.h"
#include "entities/match_properties.h"
#include "entities/polyline.h"
#include "tests/entities/drawing_test.h"

namespace {
struct Properties : DrawingTest {
  static OdDbObjectId addLayer(OdDbDatabase& drawing, const wchar_t* name) {
    // The table takes the record over, so its id has to come from what add() hands back: after the
    // move the local pointer is empty.
    auto layer = std::make_unique<OdDbLayerTableRecord>();
    layer->setName(name);
    return drawing.getLayerTable(OdDb::kForWrite)->add(std::move(layer))->objectId();
  }
};
}  // namespace

TEST_F(Properties, DefaultsAndHiddenLayers) {
  drawing.setClayer(addLayer(drawing, L"Walls"));
  drawing.setCecolor(OdCmColor(OdCmEntityColor::fromIndex(3)));
  // The line belongs to no drawing yet, so it starts on layer 0 whatever the drawing's current
  // layer is.
  OdDbLine line;
  EXPECT_EQ(line.layer(), L"0");
  line.setDatabaseDefaults(&drawing);
  EXPECT_EQ(line.layer(), L"Walls");
  EXPECT_EQ(line.colorIndex(), 3);
  EXPECT_EQ(line.linetype(), L"ByLayer");
  EXPECT_EQ(line.plotStyleName(), L"ByLayer");
  // With PSTYLEMODE 0 plot styles go by name and CPLOTSTYLE supplies the one for new entities. The
  // line keeps what it was given earlier, so the defaults have to be fetched a second time.
  drawing.setHeaderVar(L"PSTYLEMODE", OdResBuf(RTSHORT, 0));
  drawing.setHeaderVar(L"CPLOTSTYLE", OdResBuf(RTSTR, L"ByBlock"));
  line.setDatabaseDefaults(&drawing);
  EXPECT_EQ(line.plotStyleName(), L"ByBlock");
  // A layer whose name starts with an asterisk is refused unless the last argument of setLayer
  // allows hidden ones. The refusal must leave the line where it was, on Walls.
  const OdDbObjectId hidden = addLayer(drawing, L"*HIDDEN");
  EXPECT_NE(line.setLayer(hidden), eOk);
  EXPECT_EQ(line.layer(), L"Walls");
  EXPECT_EQ(line.setLayer(hidden, true, true), eOk);
}

TEST_F(Properties, MatchOnlyWhatWasAskedFor) {
  // The source lives in a second drawing, so matching its layer has to bring the layer record
  // across and can't just copy an id.
  OdDbDatabase other;
  auto source = std::make_unique<OdDbPolyline>();
  source->addVertexAt(0, {0, 0});
  source->addVertexAt(1, {1, 0});
  source->setConstantWidth(0.5);
  source->setPlinegen(true);
  source->setColorIndex(4);
  source->setLineWeight(OdDb::kLnWt025);
  const OdDbObjectId id = open<OdDbBlockTableRecord>(other.getModelSpaceId(), OdDb::kForWrite)
                              ->appendOdDbEntity(std::move(source))
                              ->objectId();
  open<OdDbEntity>(id, OdDb::kForWrite)->setLayer(addLayer(other, L"Far"));

  auto target = std::make_unique<OdDbPolyline>();
  target->addVertexAt(0, {5, 5});
  target->addVertexAt(1, {6, 5});
  auto polyline = open<OdDbPolyline>(add(std::move(target)), OdDb::kForWrite);
  // The extension is asked of the target, and it is null when the class has none, so the test
  // stops here before using it.
  const auto* match = query<OdDbMatchProperties>(polyline.get());
  ASSERT_TRUE(match);
  match->copyProperties(open<OdDbEntity>(id).get(), polyline.get(),
                        OdDbMatchProperties::kLayer | OdDbMatchProperties::kPolyline);
  // The constant width 0.5 arrives as start and end width of both vertices, while the points 5,5
  // and 6,5 stay the target's own.
  EXPECT_EQ(sketch(polyline.get()), "poly 5,5 w0.5..0.5 6,5 w0.5..0.5");
  EXPECT_TRUE(polyline->hasPlinegen());
  // 256 is ByLayer, the untouched default: color isn't among the flags, so the source's 4 must not
  // come over.
  EXPECT_EQ(polyline->colorIndex(), 256);
  EXPECT_EQ(polyline->layer(), L"Far");  // came along into this drawing
  EXPECT_EQ(polyline->layerId().database(), &drawing);
}

TEST_F(Properties, Hyperlinks) {
  const OdDbObjectId block = addBlock(L"Pump");
  const OdDbObjectId id = add(std::make_unique<OdDbBlockReference>(OdGePoint3d(), block));
  const OdDbHyperlinkCollection links{{L"http://a", L"first", L"", 0}, {L"b.dwg", L"", L"Layout1", 1}};
  OdDbHyperlinkCollection found;
  // The links are put on the block definition only. The reference has none of its own, and so the
  // plain query below finds nothing, while the one with both flags false also looks into the
  // block.
  auto record = open<OdDbBlockTableRecord>(block, OdDb::kForWrite);
  ASSERT_EQ(query<OdDbEntityHyperlinkPE>(record.get())->setHyperlinkCollection(record.get(), links), eOk);
  auto reference = open<OdDbBlockReference>(id, OdDb::kForWrite);
  const auto* extension = query<OdDbEntityHyperlinkPE>(reference.get());
  extension->getHyperlinkCollection(reference.get(), found);
  EXPECT_TRUE(found.isEmpty());
  extension->getHyperlinkCollection(reference.get(), found, false, false);
  EXPECT_EQ(found, links);
  // An empty collection must leave no extended data on the reference, not even a bare application
  // name.
  extension->setHyperlinkCollection(reference.get(), {});
  EXPECT_TRUE(reference->xData().empty());
}

TEST_F(Properties, PlacesAndSizesThatOthersAttachGoAlong) {
  const OdDbObjectId id = add(std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(1, 0, 0)));
  // Extended data stands under a registered application name, so the name goes into the drawing
  // before setXData.
  registerApplication(&drawing, L"OTHER");
  const OdResBufList data{{1001, L"OTHER"},
                          {1010, OdGePoint3d(1, 0, 0)},
                          {1011, OdGePoint3d(1, 0, 0)},
                          {1012, OdGePoint3d(1, 0, 0)},
                          {1013, OdGePoint3d(1, 0, 0)},
                          {1040, 5.0},
                          {1041, 5.0},
                          {1042, 5.0}};
  open<OdDbEntity>(id, OdDb::kForWrite)->setXData(data);
  // Opens the entity anew at each call and therefore shows the state after an undo as well. The
  // application name, type 1001, falls into neither range and is left out.
  const auto numbers = [&] {
    OdString all;
    for (const OdResBuf& item : open<OdDbEntity>(id)->xData()) {
      if (item.type >= 1010 && item.type < 1020) all += formatText(L" %g,%g", item.point().x, item.point().y);
      if (item.type >= 1040) all += formatText(L" %g", item.real());
    }
    return all;
  };
  // The three transformations form one step, which is why a single undo below restores the values
  // of all of them.
  step([&] {
    auto line = open<OdDbEntity>(id, OdDb::kForWrite);
    line->transformBy(OdGeMatrix3d::translation({10, 0, 0}));
    line->transformBy(OdGeMatrix3d::scaling(2));
    line->transformBy(OdGeMatrix3d::scaling(OdGeScale3d(-1, 1, 1)));
  });
  // 1010 and 1040 are plain values and stay. 1011 is a place: 1 + 10 = 11, doubled 22, mirrored
  // -22. 1012 is a displacement, which ignores the move: 2, then -2. 1013 is a direction and only
  // turns round, to -1. The distance 1041 and the factor 1042 double to 10, and mirroring doesn't
  // make them negative.
  EXPECT_EQ(numbers(), L" 1,0 -22,0 -2,0 -1,0 5 10 10");
  EXPECT_EQ(drawing.undoSteps(1), 1);
  EXPECT_EQ(numbers(), L" 1,0 1,0 1,0 1,0 5 5 5");
}
