#include "annotation/annotative.h"

#include <gtest/gtest.h>

#include <set>

#include "annotation/dimension_breaks.h"
#include "annotation/feature_control_frame.h"
#include "annotation/hatch.h"
#include "annotation/leader.h"
#include "annotation/linear_dimension.h"
#include "annotation/multileader.h"
#include "annotation/radial_dimension.h"
#include "annotation/scale_representations.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "blocks/spatial_filter.h"
#include "core/path.h"
#include "core/write_file.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/entity_lists.h"
#include "database/filer.h"
#include "database/id_mapping.h"
#include "database/objects_of_class.h"
#include "database/styles/text_style.h"
#include "entities/drawing_context.h"
#include "entities/line.h"
#include "entities/mtext.h"
#include "entities/scale_representations.h"
#include "entities/spatial_index.h"
#include "entities/text.h"
#include "entities/viewport.h"
#include "graphics/drawn_extents.h"
#include "images/block_mask.h"
#include "images/raster_image.h"
#include "objects/object_property.h"

namespace {
struct Annotative : testing::Test {
  OdDbDatabase drawing;
  OdDbText sample;
  OdDbAnnotativeObjectPE* sizes = query<OdDbAnnotativeObjectPE>(&sample);
  OdDbObjectContextInterface* contexts = query<OdDbObjectContextInterface>(&sample);

  void SetUp() override {
    auto* scales = drawing.objectContextManager()->contextCollection(ODDB_ANNOTATIONSCALES_COLLECTION);
    for (int units : {10, 30, 50, 100}) scales->addContext({formatText(L"1:%d", units), 1, double(units)});
    useScale(L"1:50");
  }
  void useScale(const wchar_t* name) {
    auto scale = getAnnotataiveScale(&drawing, name);
    ASSERT_TRUE(scale) << utf8(name);
    drawing.setCannoscale(scale.get());
    oddbUpdateModelSpaceEntAnnotative(&drawing);
  }
  OdDbObjectId addText() {
    auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
    auto text = std::make_unique<OdDbText>(OdGePoint3d(7, 8, 0), L"x", drawing.textstyle(), 100);
    return space->appendOdDbEntity(std::move(text))->objectId();
  }
};
}  // namespace

TEST_F(Annotative, KeepsItsSizeOnPaper) {
  auto text = open<OdDbText>(addText(), OdDb::kForWrite);
  ASSERT_EQ(sizes->setAnnotative(text.get(), true), eOk);
  EXPECT_EQ(text->height(), 100);
  EXPECT_EQ(getObjectCurrentAnnotataiveScale(text.get())->getName(), L"1:50");
  contexts->addContext(text.get(), *getAnnotataiveScale(&drawing, L"1:100"));
  EXPECT_EQ(text->height(), 100);
  useScale(L"1:100");
  EXPECT_NEAR(text->height(), 200, 1e-9);
  EXPECT_TRUE(text->position() == OdGePoint3d(7, 8, 0));
  useScale(L"1:10");  // which it lacks: it stays as it is shown
  EXPECT_NEAR(text->height(), 200, 1e-9);
  contexts->removeContext(text.get(), *getAnnotataiveScale(&drawing, L"1:100"));
  EXPECT_NEAR(text->height(), 100, 1e-9);
  sizes->setAnnotative(text.get(), false);
  EXPECT_FALSE(getObjectAnnotative(text.get()));
  EXPECT_NEAR(text->height(), 100, 1e-9);
}

TEST_F(Annotative, HeightsComeBackToTheLastDigit) {
  auto* scales = drawing.objectContextManager()->contextCollection(ODDB_ANNOTATIONSCALES_COLLECTION);
  for (int units : {1, 3, 49, 75, 96}) scales->addContext({formatText(L"1:%d", units), 1, double(units)});
  useScale(L"1:1");
  const OdDbObjectId id = addText();
  sizes->setAnnotative(open<OdDbText>(id, OdDb::kForWrite).get(), true);
  for (const wchar_t* scale : {L"1:3", L"1:30", L"1:49", L"1:75", L"1:96"}) {
    open<OdDbText>(id, OdDb::kForWrite)->setRotation(0.3);
    contexts->addContext(open<OdDbText>(id, OdDb::kForWrite).get(), *getAnnotataiveScale(&drawing, scale));
    for (double height : {250., 2.5, 3.5, 0.1, 1.8, 0.09375, 1 / 3.}) {
      open<OdDbText>(id, OdDb::kForWrite)->setHeight(height);
      useScale(scale);
      useScale(L"1:1");
      EXPECT_EQ(open<OdDbText>(id)->height(), height) << utf8(scale);
      EXPECT_EQ(open<OdDbText>(id)->widthFactor(), 1);
    }
  }
}

// A file may say anything of a scale.
TEST_F(Annotative, ScalesThatNoDrawingHasChangeNoSize) {
  const OdDbObjectId id = addText();
  sizes->setAnnotative(open<OdDbText>(id, OdDb::kForWrite).get(), true);
  const auto other = getAnnotataiveScale(&drawing, L"1:100");
  contexts->addContext(open<OdDbText>(id, OdDb::kForWrite).get(), *other);
  for (double units : {1e-320, 1e17}) {
    open<OdDbScale>(other->uniqueIdentifier(), OdDb::kForWrite)->setDrawingUnits(units);
    useScale(L"1:100");
    useScale(L"1:50");
    EXPECT_EQ(open<OdDbText>(id)->height(), 100) << units;
    EXPECT_TRUE(open<OdDbText>(id)->position() == OdGePoint3d(7, 8, 0)) << units;
  }
}

// Pictures draw dots for what is too small to be seen, whichever of their scales objects are worked on at.
TEST_F(Annotative, CountsAsLargeAsAtItsLargestScale) {
  const OdDbObjectId id = addText();
  {
    auto text = open<OdDbText>(id, OdDb::kForWrite);
    sizes->setAnnotative(text.get(), true);
    contexts->addContext(text.get(), *getAnnotataiveScale(&drawing, L"1:10"));
  }
  useScale(L"1:10");
  ASSERT_NEAR(open<OdDbText>(id)->height(), 20, 1e-9);
  ViewPrism all;
  all.polygon = {{-500, -500}, {500, -500}, {500, 500}, {-500, 500}};
  const InViewOrder seen = drawOrderWithBoxes(drawing.getModelSpaceId(), all);
  ASSERT_EQ(seen.size(), 1u);
  EXPECT_GT(seen[0].box.maxPoint.y - seen[0].box.minPoint.y, 50);
}

TEST_F(Annotative, IsUndone) {
  const OdDbObjectId id = addText();
  drawing.beginStep(L"TEST");
  sizes->setAnnotative(open<OdDbText>(id, OdDb::kForWrite).get(), true);
  drawing.endStep();
  EXPECT_TRUE(getObjectIdAnnotative(id));
  drawing.undoSteps(1);
  EXPECT_FALSE(getObjectIdAnnotative(id));
}

TEST_F(Annotative, IsSavedFromAViewportWithoutAChange) {
  constexpr double height = 250.1;
  const OdDbObjectId id = addText();
  const auto text = [&] { return open<OdDbText>(id, OdDb::kForWrite); };
  useScale(L"1:10");
  text()->setRotation(0.3);
  sizes->setAnnotative(text().get(), true);
  contexts->addContext(text().get(), *getAnnotataiveScale(&drawing, L"1:30"));
  useScale(L"1:30");
  drawing.beginStep(L"MSPACE");
  drawing.setTilemode(false);
  auto made = std::make_unique<OdDbViewport>();
  made->setAnnotationScale(getAnnotataiveScale(&drawing, L"1:10").get());
  const OdDbObjectId viewport = open<OdDbBlockTableRecord>(drawing.getPaperSpaceId(), OdDb::kForWrite)
                                    ->appendOdDbEntity(std::move(made))
                                    ->objectId();
  drawing.setActiveViewport(viewport);
  drawing.endStep();
  text()->setHeight(height);
  drawing.beginStep(L"ERASE");
  text()->erase();
  drawing.endStep();
  drawing.undoSteps(1);

  const OdString path = makeTemporaryFile(L"dwg");
  ASSERT_EQ(drawing.saveAs(path, false, OdDb::kDefaultVersion), eOk);
  EXPECT_EQ(text()->height(), height);
  OdDbDatabase back(false);
  ASSERT_EQ(back.readDwgFile(path), eOk);
  const auto heightThere = [&] { return open<OdDbText>(back.getOdDbObjectId(id.handle()))->height(); };
  EXPECT_EQ(heightThere(), 750.3);  // as on the Model tab, until somebody works in the viewport again
  showCurrentScale(back);
  EXPECT_EQ(heightThere(), height);
  EXPECT_EQ(drawing.redoSteps(1), 1);
  removeFile(path);
}

TEST_F(Annotative, GoesAlongWithWhatOtherProgramsMoved) {
  const OdDbObjectId id = addText();  // at 7,8
  const auto text = [&] { return open<OdDbText>(id, OdDb::kForWrite); };
  sizes->setAnnotative(text().get(), true);
  contexts->addContext(text().get(), *getAnnotataiveScale(&drawing, L"1:100"));
  useScale(L"1:100");
  {
    const OnlyThisScale alone;
    text()->setPosition({7, 308, 0});
  }
  useScale(L"1:50");
  const OdString path = makeTemporaryFile(L"dxf");
  std::string file;
  ASSERT_EQ(drawing.dxfOut(path, 16, OdDb::k2018), eOk);
  ASSERT_TRUE(readFile(path, file));
  file.replace(file.find("\n8.0", file.find("AcDbText")), 4, "\n2008.0");
  ASSERT_TRUE(writeFile(path, file));
  OdDbDatabase back(false);
  ASSERT_EQ(back.dxfIn(path), eOk);
  const auto placeThere = [&] { return open<OdDbText>(back.getOdDbObjectId(id.handle()))->position(); };
  EXPECT_TRUE(placeThere().isEqualTo({7, 2008, 0}));
  back.setCannoscale(getAnnotataiveScale(&back, L"1:100").get());
  EXPECT_TRUE(placeThere().isEqualTo({7, 2308, 0}));
  removeFile(path);
}

// These store a DIMSCALE of 0, and the parts at the current scale.
TEST_F(Annotative, DimensionsStayAsOtherProgramsDrewThem) {
  OdDbObjectId id;
  {
    auto made = std::make_unique<OdDbRotatedDimension>();
    made->setDatabaseDefaults(&drawing);
    made->setXLine2Point({1000, 0, 0});
    made->setDimLinePoint({0, 500, 0});
    const auto dimension =
        open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)->appendOdDbEntity(std::move(made));
    sizes->setAnnotative(dimension.get(), true);
    id = dimension->objectId();
  }
  const OdString path = makeTemporaryFile(L"dxf");
  std::string file;
  ASSERT_EQ(drawing.dxfOut(path, 16, OdDb::k2018), eOk);
  ASSERT_TRUE(readFile(path, file));
  file.replace(file.find("\n50.0", file.find("DSTYLE")), 5, "\n0.0");
  file.replace(file.find("1000", file.find("AcDbMText")), 4, "1999");
  ASSERT_TRUE(writeFile(path, file));
  OdDbDatabase back(false);
  ASSERT_EQ(back.dxfIn(path), eOk);
  removeFile(path);

  const auto dimension = open<OdDbDimension>(back.getOdDbObjectId(id.handle()), OdDb::kForWrite);
  const auto hasTheirText = [&] {
    OdDbEntityArray parts;
    dimension->explode(parts);
    return std::ranges::any_of(parts, [](const auto& part) {
      const auto* text = castTo<OdDbMText>(part.get());
      return text && text->contents().find(L"1999") != OdString::npos;
    });
  };
  const auto sizeInFile = [&] {
    const OdResBufList data = dimension->xData(L"ACAD");
    const auto value = std::ranges::find(data, OdResBuf{1070, 40}) + 1;
    return value < data.end() ? value->real() : -1;
  };
  EXPECT_TRUE(hasTheirText());
  EXPECT_EQ(dimension->dimscale(), 50);
  EXPECT_EQ(sizeInFile(), 0);
  query<OdDbAnnotativeObjectPE>(dimension.get())->setAnnotative(dimension.get(), false);
  EXPECT_EQ(sizeInFile(), 50);
}

TEST_F(Annotative, StylesCarryAMark) {
  auto style = open<OdDbTextStyleTableRecord>(drawing.textstyle(), OdDb::kForWrite);
  auto* orientation = query<OdDbPaperOrientationPE>(style.get());
  ASSERT_TRUE(orientation);
  EXPECT_FALSE(getObjectAnnotative(style.get()));
  ASSERT_EQ(query<OdDbAnnotativeObjectPE>(style.get())->setAnnotative(style.get(), true), eOk);
  orientation->setPaperOrientation(style.get(), true);
  EXPECT_TRUE(getObjectAnnotative(style.get()) && orientation->paperOrientation(style.get()));
  EXPECT_EQ(style->xData(L"AcadAnnotative").size(), 6u);
}

TEST_F(Annotative, DimensionsAreBrokenAtAllScales) {
  auto made = std::make_unique<OdDbRotatedDimension>();
  made->setDatabaseDefaults(&drawing);
  made->setXLine2Point({1000, 0, 0});
  made->setDimLinePoint({0, 500, 0});
  made->setDimscale(50);
  const auto dimension =
      open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)->appendOdDbEntity(std::move(made));
  sizes->setAnnotative(dimension.get(), true);
  const auto other = getAnnotataiveScale(&drawing, L"1:30");
  contexts->addContext(dimension.get(), *other);
  const auto partsThere = [&] {
    bool isHidden = false;
    OdDbEntityArray parts;
    scaleRepresentations->representationAt(*dimension, other->uniqueIdentifier(), 0, isHidden)->explode(parts);
    return parts.size();
  };
  const size_t whole = partsThere();
  OdDbBreakPointRef gap;
  gap.setPointType(OdDbBreakPointRef::kTwoPoints);
  gap.setLineIndex(3);
  gap.setBreakPoint({300, 500, 0});
  gap.setBreakPoint2({320, 500, 0});
  auto breaks = std::make_unique<OdDbBreakData>();
  breaks->addBreakPointRef(gap);
  open<OdDbDictionary>(dimension->extensionDictionary(), OdDb::kForWrite)
      ->setAt(OdDbBreakData::kDictionaryKey, std::move(breaks));
  EXPECT_EQ(partsThere(), whole + 1);
}

TEST_F(Annotative, TextsAndTheirLeadersAreLevelInTurnedViewports) {
  query<OdDbPaperOrientationPE>(&sample)->setPaperOrientation(
      open<OdDbObject>(drawing.textstyle(), OdDb::kForWrite).get(), true);
  const auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
  auto made = std::make_unique<OdDbMText>();
  made->setDatabaseDefaults(&drawing);
  made->setContents(L"x");
  made->setLocation({12, 10, 0});
  const auto text = space->appendOdDbEntity(std::move(made));
  sizes->setAnnotative(text.get(), true);
  auto line = std::make_unique<OdDbLeader>();
  line->setDatabaseDefaults(&drawing);
  line->appendVertex({0, 0, 0});
  line->appendVertex({10, 10, 0});
  const auto leader = space->appendOdDbEntity(std::move(line));
  sizes->setAnnotative(leader.get(), true);
  leader->attachAnnotation(text->objectId());

  constexpr double twist = 0.5;
  bool isHidden = false;
  const OdDbObjectId scale = getAnnotataiveScale(&drawing, L"1:50")->uniqueIdentifier();
  const auto level = scaleRepresentations->representationAt(*text, scale, twist, isHidden);
  const auto along = scaleRepresentations->representationAt(*leader, scale, twist, isHidden);
  ASSERT_TRUE(level && along);
  EXPECT_NEAR(castTo<OdDbMText>(level.get())->direction().y, -std::sin(twist), 1e-9);
  const auto offsetToText = [&](const OdDbLeader& shown) { return text->location() - shown.lastVertex(); };
  const OdGeVector3d before = offsetToText(*leader), now = offsetToText(*castTo<OdDbLeader>(along.get()));
  EXPECT_NEAR(before.angleTo(now, -OdGeVector3d::kZAxis), twist, 1e-9);
}

namespace {
// One of each kind, drawn for 1:50.
struct EveryKind : Annotative {
  std::vector<OdDbObjectId> ids;

  template <class T, class Fill>
  void make(std::unique_ptr<T> object, Fill fill) {
    object->setDatabaseDefaults(&drawing);
    fill(*object);
    auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
    const auto stored = space->appendOdDbEntity(std::move(object));
    ids.push_back(stored->objectId());
    auto* annotative = query<OdDbAnnotativeObjectPE>(stored.get());
    ASSERT_TRUE(annotative);
    EXPECT_EQ(annotative->setAnnotative(stored.get(), true), eOk);
    const auto* other = query<OdDbObjectContextInterface>(stored.get());
    EXPECT_EQ(const_cast<OdDbObjectContextInterface*>(other)->addContext(stored.get(),
                                                                         *getAnnotataiveScale(&drawing, L"1:100")),
              eOk);
  }

  void SetUp() override {
    Annotative::SetUp();
    auto block = std::make_unique<OdDbBlockTableRecord>();
    block->setName(L"Mark");
    auto mark = drawing.getBlockTable(OdDb::kForWrite)->add(std::move(block));
    mark->appendOdDbEntity(std::make_unique<OdDbLine>(OdGePoint3d(0, 0, 0), OdGePoint3d(3, 1, 0)));
    const OdDbObjectId markId = mark->objectId();
    mark.close();

    make(std::make_unique<OdDbText>(OdGePoint3d(700, 80, 0), L"x", drawing.textstyle(), 100), [](OdDbText& text) {
      text.setHeight(100);
      text.setHorizontalMode(OdDbText::kMiddle);
      text.setAlignmentPoint({30, 40, 0});
    });
    make(std::make_unique<OdDbMText>(), [](OdDbMText& text) {
      text.setContents(L"several words that are wrapped");
      text.setTextHeight(100);
      text.setWidth(1000);
    });
    make(std::make_unique<OdDbAttributeDefinition>(OdGePoint3d(5, 5, 0), L"v", L"TAG", L""),
         [](OdDbAttributeDefinition& definition) { definition.setHeight(100); });
    make(std::make_unique<OdDbRotatedDimension>(), [](OdDbRotatedDimension& dimension) {
      dimension.setXLine2Point({1000, 0, 0});
      dimension.setDimLinePoint({0, 500, 0});
      dimension.setDimscale(50);
    });
    make(std::make_unique<OdDbRadialDimension>(), [](OdDbRadialDimension& dimension) {
      dimension.setChordPoint({1000, 1000, 0});
      dimension.setDimscale(50);
    });
    make(std::make_unique<OdDbLeader>(), [](OdDbLeader& leader) {
      leader.appendVertex({0, 0, 0});
      leader.appendVertex({900, 0, 0});
      leader.setDimscale(50);
    });
    make(std::make_unique<OdDbFcf>(), [](OdDbFcf& tolerance) {
      tolerance.setText(L"{\\Fgdt;j}%%v0.5%%vA");
      tolerance.setDimscale(50);
    });
    make(std::make_unique<OdDbMLeader>(), [](OdDbMLeader& leader) {
      MLeaderLook look = leader.look();
      look.scale = 50;
      leader.setLook(look);
      leader.setContents(L"note");
      leader.setContentPoint({900, 900, 0});
      leader.setLeaders({{{}, {1, 0, 0}, {OdDbMLeader::Line{{{0, 0, 0}}, {}, {}}}, {}}});
      leader.attachLeaders();
    });
    make(std::make_unique<OdDbBlockReference>(OdGePoint3d(10, 20, 0), markId),
         [](OdDbBlockReference& reference) { reference.setScaleFactors(OdGeScale3d(50)); });
  }

  static std::string box(const OdGeExtents3d& e) {
    return utf8(formatText(L"%.3f %.3f  %.3f %.3f", e.minPoint.x, e.minPoint.y, e.maxPoint.x, e.maxPoint.y));
  }
  static std::string look(const OdDbDatabase& in, OdDbObjectId id) {
    const auto entity = open<OdDbEntity>(const_cast<OdDbDatabase&>(in).getOdDbObjectId(id.handle()));
    return entity ? box(drawnExtents(*entity)) : "missing";
  }
  std::vector<std::string> looks() {
    std::vector<std::string> all;
    for (OdDbObjectId id : ids) all.push_back(look(drawing, id));
    return all;
  }
};
}  // namespace

TEST_F(EveryKind, LooksAsItDidWhenTheScaleComesBack) {
  const auto at50 = looks();
  useScale(L"1:100");
  const auto at100 = looks();
  for (size_t i = 0; i < ids.size(); ++i) EXPECT_NE(at100[i], at50[i]) << utf8(ids[i].objectClass()->name());
  // It moves at all of its scales.
  for (OdDbObjectId id : ids) {
    const auto entity = open<OdDbEntity>(id, OdDb::kForWrite);
    EXPECT_EQ(entity->transformBy(OdGeMatrix3d::translation({10, 0, 0})), eOk);
  }
  useScale(L"1:50");
  for (OdDbObjectId id : ids)
    open<OdDbEntity>(id, OdDb::kForWrite)->transformBy(OdGeMatrix3d::translation({-10, 0, 0}));
  EXPECT_EQ(looks(), at50);
  useScale(L"1:100");
  EXPECT_EQ(looks(), at100);
}

TEST_F(EveryKind, KeepsItsLooksInFiles) {
  const auto at50 = looks();
  useScale(L"1:100");
  const auto at100 = looks();
  {  // the text has a place of its own at each scale
    const OnlyThisScale alone;
    open<OdDbText>(ids[0], OdDb::kForWrite)->setAlignmentPoint({500, 0, 0});
  }
  const OdString path = makeTemporaryFile(L"dxf");
  for (OdDb::DwgVersion version : {OdDb::k2007, OdDb::k2018}) {
    ASSERT_EQ(drawing.dxfOut(path, 16, version), eOk);
    EXPECT_EQ(std::system(("tests/database/audit.py " + nativePath(path.c_str())).c_str()), 0) << version;
    OdDbDatabase back(false);
    ASSERT_EQ(back.dxfIn(path), eOk);
    for (size_t i = 1; i < ids.size(); ++i)
      EXPECT_EQ(look(back, ids[i]), at100[i]) << utf8(ids[i].objectClass()->name());
    EXPECT_NE(look(back, ids[0]), at100[0]);
    back.setCannoscale(getAnnotataiveScale(&back, L"1:50").get());
    for (size_t i = 0; i < ids.size(); ++i)
      EXPECT_EQ(look(back, ids[i]), at50[i]) << utf8(ids[i].objectClass()->name());
  }
  removeFile(path);
}

TEST_F(EveryKind, SaysTheSameAtAllScales) {
  for (OdDbObjectId id : ids)
    if (const auto leader = open<OdDbMLeader>(id, OdDb::kForWrite)) leader->setContents(L"new words");
  const OdString path = makeTemporaryFile(L"dxf");
  std::string file;
  ASSERT_EQ(drawing.dxfOut(path, 16, OdDb::k2018), eOk);
  ASSERT_TRUE(readFile(path, file));
  EXPECT_NE(file.find("\nnew words"), file.npos);
  EXPECT_EQ(file.find("\nnote"), file.npos);
  removeFile(path);
}

TEST_F(EveryKind, ViewportsShowTheirOwnScale) {
  const auto at50 = looks();
  useScale(L"1:100");
  const auto at100 = looks();
  auto made = std::make_unique<OdDbViewport>();
  made->setWidth(100);
  made->setHeight(100);
  made->setAnnotationScale(getAnnotataiveScale(&drawing, L"1:50").get());
  const auto viewport =
      open<OdDbBlockTableRecord>(drawing.getPaperSpaceId(), OdDb::kForWrite)->appendOdDbEntity(std::move(made));
  ASSERT_TRUE(viewport->annotationScale());
  const OdGiContextForDbDatabase inModel(&drawing), inViewport(&drawing, viewport->objectId());
  for (size_t i = 0; i < ids.size(); ++i) {
    const auto entity = open<OdDbEntity>(ids[i]);
    EXPECT_EQ(box(drawnExtents(*entity, &inModel)), at100[i]);
    EXPECT_EQ(box(drawnExtents(*entity, &inViewport)), at50[i]) << utf8(ids[i].objectClass()->name());
  }
  EXPECT_EQ(inModel.lineTypeScale, 1);  // files without this setting keep the length of dashes
  drawing.setHeaderVar(L"MSLTSCALE", {RTSHORT, 1});
  EXPECT_DOUBLE_EQ(OdGiContextForDbDatabase(&drawing).lineTypeScale, 100);
}

TEST_F(EveryKind, MasksLieBelowTheirBlocksInAllViewports) {
  const OdDbObjectId mark = ids.back();
  OdGeExtents3d around;
  open<OdDbEntity>(mark)->getGeomExtents(around);
  const OdGeVector3d size = around.maxPoint - around.minPoint;
  auto mask = std::make_unique<OdDbWipeout>();
  mask->setOrientation(around.minPoint, {size.x, 0, 0}, {0, size.y, 0});
  const OdDbObjectId id = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
                              ->appendOdDbEntity(std::move(mask))
                              ->objectId();
  attachBlockBreakData(mark, {id}, false);
  auto made = std::make_unique<OdDbViewport>();
  made->setWidth(100);
  made->setHeight(100);
  made->setAnnotationScale(getAnnotataiveScale(&drawing, L"1:100").get());
  const auto viewport =
      open<OdDbBlockTableRecord>(drawing.getPaperSpaceId(), OdDb::kForWrite)->appendOdDbEntity(std::move(made));
  const OdGiContextForDbDatabase inModel(&drawing), inViewport(&drawing, viewport->objectId());
  EXPECT_EQ(box(drawnExtents(*open<OdDbEntity>(id), &inModel)), "10.000 20.000  160.000 70.000");
  EXPECT_EQ(box(drawnExtents(*open<OdDbEntity>(id), &inViewport)), "10.000 20.000  310.000 120.000");
  // so it is looked for there, too
  ViewPrism beyond;
  beyond.polygon = {{200, 90}, {210, 90}, {210, 100}, {200, 100}};
  EXPECT_TRUE(drawOrder(drawing.getModelSpaceId(), beyond).contains(id));
  // and in drawings that show this one
  OdDbDatabase other;
  OdDbIdMapping mapping;
  ASSERT_EQ(other.wblockCloneObjects({mark, id}, other.getModelSpaceId(), mapping, OdDb::kDrcIgnore), eOk);
  EXPECT_EQ(blockAbove(*open<OdDbWipeout>(mapping.find(id))), mapping.find(mark));
}

TEST_F(EveryKind, GoesToOtherDrawingsWithItsScales) {
  OdDbDatabase other;
  auto* scales = other.objectContextManager()->contextCollection(ODDB_ANNOTATIONSCALES_COLLECTION);
  scales->addContext({L"Detail", 2, 1});  // under the key that another scale has there
  OdDbIdMapping mapping;
  OdDbObjectIdArray sources(ids.begin(), ids.end());
  ASSERT_EQ(other.wblockCloneObjects(sources, other.getModelSpaceId(), mapping, OdDb::kDrcIgnore), eOk);
  for (OdDbObjectId id : ids) {
    const auto copy = open<OdDbEntity>(mapping.find(id));
    std::vector<OdString> names;
    for (const OdDbAnnotationScale& scale : getObjectAnnotationScales(copy.get())) names.push_back(scale.getName());
    EXPECT_EQ(names, (std::vector<OdString>{L"1:50", L"1:100"})) << utf8(id.objectClass()->name());
  }
}

TEST_F(EveryKind, ComesBackToTheLastDigit) {
  auto value = std::make_unique<OdDbAttribute>(OdGePoint3d(1, 2, 0), L"x", L"TAG");
  value->setHeight(2.5 * 50);
  const auto reference = open<OdDbBlockReference>(ids.back(), OdDb::kForWrite);
  const OdDbObjectId attribute = reference->appendAttribute(std::move(value));
  reference->setNormal({0.1, 0.2, 1});
  reference->setRotation(0.3);
  reference->setPosition({1234.5678, 678.2519, 3});
  reference->setScaleFactors({50 / 25.4, -50 / 25.4, 50 / 25.4});
  const auto groups = [&](OdDbObjectId id) {
    return groupsOf(&drawing, [&](OdDbDxfFiler& filer) { open<OdDbEntity>(id)->dxfOutFields(filer); });
  };
  auto* scales = drawing.objectContextManager()->contextCollection(ODDB_ANNOTATIONSCALES_COLLECTION);
  for (int units : {1, 49, 75, 96}) {
    const OdString name = formatText(L"1:%d", units);
    scales->addContext({name, 1, double(units)});
    const OdDbAnnotationScale scale = *getAnnotataiveScale(&drawing, name);
    for (OdDbObjectId id : ids) contexts->addContext(open<OdDbEntity>(id, OdDb::kForWrite).get(), scale);
    std::vector<OdResBufList> before;
    for (OdDbObjectId id : ids) before.push_back(groups(id));
    useScale(name.c_str());
    useScale(L"1:50");
    for (size_t i = 0; i < ids.size(); ++i) EXPECT_EQ(groups(ids[i]), before[i]) << utf8(ids[i].objectClass()->name());
    EXPECT_EQ(open<OdDbAttribute>(attribute)->height(), 125);
  }
}

// A file may say anything there.
TEST_F(EveryKind, LooksTellWhereItIsNotHowLarge) {
  const auto reference = open<OdDbBlockReference>(ids.back(), OdDb::kForWrite);
  auto value = std::make_unique<OdDbAttribute>(OdGePoint3d(1, 2, 0), L"x", L"TAG");
  const OdDbObjectId attribute = reference->appendAttribute(std::move(value));
  const auto radius = open<OdDbRadialDimension>(ids[4], OdDb::kForWrite);
  const double measured = radius->measurement();
  for (const OdGePoint3d& place : {OdGePoint3d(70, 80, 0), OdGePoint3d(1e17, 0, 0)}) {
    for (OdDbObjectId id : objectsOfClass(drawing, OdDbAnnotScaleObjectContextData::desc())) {
      const auto look = open<OdDbAnnotScaleObjectContextData>(id, OdDb::kForWrite);
      const OdString kind = id.objectClass()->name();
      if (look->isDefault()) continue;
      if (kind == L"AcDbBlkRefObjectContextData")
        look->setLook({{50, 90.}, {10, OdResBuf::Value(place)}, {41, 114.}, {42, 114.}, {43, -100.}});
      if (kind == L"AcDbRadialDimensionObjectContextData")
        look->setLook({{11, OdResBuf::Value(OdGePoint3d(2000, 0, 0))}});
    }
    useScale(L"1:100");
    EXPECT_TRUE(reference->scaleFactors() == OdGeScale3d(100));
    EXPECT_TRUE(reference->position() == (place.x < 100 ? place : OdGePoint3d(10, 20, 0)));
    EXPECT_NEAR(radius->measurement(), measured, 1e-9);
    EXPECT_NEAR(radius->chordPoint().y, 0, 1e-9);
    useScale(L"1:50");
    EXPECT_TRUE(reference->position() == OdGePoint3d(10, 20, 0));
    EXPECT_TRUE(open<OdDbAttribute>(attribute)->position().isEqualTo({1, 2, 0}));
  }
}

TEST_F(EveryKind, StaysClippedAtAllScales) {
  const auto reference = open<OdDbBlockReference>(ids.back(), OdDb::kForWrite);
  OdDbSpatialFilter::Definition frame;
  frame.points = {{10, 20}, {60, 45}};  // a third of its width
  frame.worldToBlock = reference->blockTransform().inverse();
  auto filter = std::make_unique<OdDbSpatialFilter>();
  ASSERT_EQ(filter->setDefinition(frame), eOk);
  setSpatialFilter(*reference, std::move(filter));
  bool isHidden = false;
  const auto look = scaleRepresentations->representationAt(
      *reference, getAnnotataiveScale(&drawing, L"1:100")->uniqueIdentifier(), 0, isHidden);
  OdGeExtents3d all;
  look->getGeomExtents(all);
  EXPECT_EQ(box(all), "10.000 20.000  110.000 70.000");
}

// Whatever changes an object changes all of its looks: it is as if the other scale had come later.
TEST_F(EveryKind, ChangesAtAllScales) {
  setWorkingDatabase(&drawing);
  const OdDbAnnotationScale other = *getAnnotataiveScale(&drawing, L"1:100");
  const auto valuesThere = [&](OdDbObjectId id) {
    useScale(L"1:100");
    const auto entity = open<OdDbEntity>(id);
    std::string all = box(drawnExtents(*entity));
    for (const ObjectProperty* property : propertiesOf(entity->isA())) {
      PropertyValue value;
      if (property->getValue(entity.get(), value))
        all += "\n" + utf8(property->name() + L"=" + property->shownValue(value));
    }
    useScale(L"1:50");
    return all;
  };
  const auto changed = [](const ObjectProperty& property, PropertyValue value) -> PropertyValue {
    if (auto* number = std::get_if<double>(&value))
      return property.kind() == PropertyKind::kAngle ? *number + 0.5 : *number == 0 ? 3 : *number * 1.5;
    if (auto* on = std::get_if<bool>(&value)) return !*on;
    if (auto* point = std::get_if<OdGePoint3d>(&value)) return *point + OdGeVector3d(30, 40, 0);
    if (auto* place = std::get_if<int>(&value)) return (*place + 1) % std::max(int(property.valueNames().size()), 2);
    return property.kind() == PropertyKind::kText ? OdString(L"MORE") : value;
  };
  // These keep a text where it is, whose letters have another size there.
  const std::set<OdString> others{L"Annotative", L"Alignment", L"AttachmentPoint", L"MTextAttribute"};
  int count = 0;
  for (OdDbObjectId id : ids) {
    for (const ObjectProperty* property : propertiesOf(id.objectClass())) {
      if (others.contains(property->name())) continue;
      std::string results[2];
      for (bool comesLater : {false, true}) {
        drawing.beginStep(L"TEST");
        {
          const auto entity = open<OdDbEntity>(id, OdDb::kForWrite);
          if (comesLater) contexts->removeContext(entity.get(), other);
          PropertyValue value;
          if (property->kind() == PropertyKind::kVertices)
            property->changeVertex(*entity, 0, 0, property->vertexAt(*entity, 0)[0] + 70);
          else if (property->getValue(entity.get(), value))
            count += property->change(*entity, changed(*property, value)) == eOk;
          if (comesLater) contexts->addContext(entity.get(), other);
        }
        results[comesLater] = valuesThere(id);
        drawing.endStep();
        drawing.undoSteps(1);
      }
      EXPECT_EQ(results[0], results[1]) << utf8(id.objectClass()->name() + L" " + property->name());
    }
  }
  EXPECT_GT(count, 400);
  setWorkingDatabase(nullptr);
}
