// Linetype and multiline files, dimension data, coordinate systems, summary.
#include <gtest/gtest.h>

#include <filesystem>

#include "database/dictionary.h"
#include "database/insertion_units.h"
#include "database/styles/dimension_style.h"
#include "database/styles/linetype_file.h"
#include "database/styles/mline_style.h"
#include "database/styles/view_records.h"
#include "database/styles/visual_style.h"
#include "database/summary_info.h"
#include "tests/database/dot.h"

TEST(LinetypeFiles, PatternsWithTexts) {
  OdDbDatabase drawing;
  const auto made = [&](const wchar_t* pattern) { return makeLinetype({L"X", L"", pattern}, drawing); };
  auto gas = made(L"A,.5,-.2,[\"GAS, hot\",STANDARD,S=.1,R=90,X=-0.1,Y=-.05],-.25");
  ASSERT_TRUE(gas);
  EXPECT_EQ(gas->numDashes(), 3);
  EXPECT_NEAR(gas->patternLength(), 0.95, 1e-12);
  EXPECT_EQ(gas->textAt(1), L"GAS, hot");
  EXPECT_NEAR(gas->shapeRotationAt(1), OdaPI2, 1e-12);
  EXPECT_EQ(gas->shapeOffsetAt(1), OdGeVector2d(-.1, -.05));
  EXPECT_EQ(gas->shapeStyleAt(1), drawing.textstyle());
  for (const wchar_t* wrong : {L"B,1,-1", L"A,x", L"A,[\"T\",STANDARD],-1", L"A,1,-1,[\"T\",STANDARD,Q=1]", L"A,0,0"}) {
    EXPECT_FALSE(made(wrong)) << utf8(wrong);
  }
}

TEST(LinetypeFiles, TheBuiltInOnesLoad) {
  OdDbDatabase drawing;
  for (const wchar_t* file : {L"acad.lin", L"acadiso.lin"}) {
    EXPECT_EQ(drawing.loadLineTypeFile(L"center", file), file == std::wstring_view(L"acad.lin") ? eOk : eDuplicateKey);
    EXPECT_EQ(drawing.loadLineTypeFile(L"NO_SUCH", file), eKeyNotFound);
  }
  EXPECT_EQ(drawing.loadLineTypeFile(L"*", L"acadiso.lin"), eOk);
  EXPECT_EQ(drawing.loadLineTypeFile(L"*", L"missing.lin"), eFileNotFound);
  int count = 0;
  for ([[maybe_unused]] OdDbObjectId id : drawing.getSymbolTable(drawing.getLinetypeTableId())->newIterator()) ++count;
  EXPECT_GT(count, 40);  // also those with shapes
}

TEST(MlineStyles, ElementsAreSortedAndFilesRead) {
  OdDbDatabase drawing;
  setWorkingDatabase(&drawing);
  EXPECT_EQ(kvdbLoadMlineStyleFile(L"standard", L"acad.mln"), eDuplicateKey);
  EXPECT_EQ(kvdbLoadMlineStyleFile(L"Missing", L"acad.mln"), eKeyNotFound);
  OdDbMlineStyle style;
  int index = -1;
  for (double offset : {0.0, 2.0, -1.0}) style.addElement(index, offset, OdCmColor(), {});
  EXPECT_EQ(index, 2);
  EXPECT_EQ(style.elementAt(0).offset, 2);
  EXPECT_EQ(style.setStartAngle(0.01), eOutOfRange);
}

TEST(DimensionData, ChildrenAndCurrentOverrides) {
  OdDbDatabase drawing;
  auto styles = drawing.getSymbolTable(drawing.getDimStyleTableId(), OdDb::kForWrite);
  auto child = std::make_unique<OdDbDimStyleTableRecord>();
  child->setName(L"Standard$0");
  child->setDimasz(7);
  child->setDimtxt(3);
  const OdDbObjectId id = styles->add(std::move(child))->objectId();
  const OdRxClass* linear = OdRxClass::find(L"AcDbRotatedDimension");
  if (!linear) GTEST_SKIP() << "no dimensions yet";
  EXPECT_EQ(drawing.getDimstyleChildId(linear), id);
  drawing.setHeaderVar(L"DIMTXT", {RTREAL, 9.0});
  OdDbDimStyleTableRecord data;
  EXPECT_EQ(drawing.getDimstyleChildData(linear, data), eOk);
  EXPECT_EQ(data.dimasz(), 7);
  EXPECT_EQ(data.dimtxt(), 9);
}

TEST(CurrentUcs, OrthographicToTheWorldOrToANamedOne) {
  OdDbDatabase drawing;
  OdResBuf value;
  const auto point = [&](const wchar_t* name) {
    drawing.headerVar(name, value);
    return value.point();
  };
  drawing.setWorldUcsBaseOrigin({1, 2, 3}, OdDb::kFrontView);
  EXPECT_EQ(drawing.setCurrentUCS(OdDb::kFrontView), eOk);
  EXPECT_EQ(point(L"UCSORG"), OdGePoint3d(1, 2, 3));
  EXPECT_EQ(point(L"UCSYDIR"), OdGePoint3d(0, 0, 1));
  OdDb::OrthographicView view;
  EXPECT_TRUE(drawing.isUcsOrthographic(view));
  EXPECT_EQ(view, OdDb::kFrontView);
  drawing.setHeaderVar(L"UCSORTHOVIEW", {RTSHORT, 20000});  // as a file may have it
  EXPECT_FALSE(drawing.isUcsOrthographic(view));
  EXPECT_EQ(view, OdDb::kNonOrthoView);

  auto made = std::make_unique<OdDbUCSTableRecord>();
  made->setName(L"Roof");
  made->setXAxis({0, 1, 0});
  made->setYAxis({-1, 0, 0});
  auto roof = drawing.getUCSTable(OdDb::kForWrite)->add(std::move(made));
  drawing.setHeaderVar(L"UCSBASE", {RTSTR, L"Roof"});
  EXPECT_EQ(drawing.setCurrentUCS(OdDb::kTopView), eOk);
  EXPECT_EQ(point(L"UCSXDIR"), OdGePoint3d(0, 1, 0));
  EXPECT_EQ(drawing.setCurrentUCS({}, {1, 0, 0}, {1, 1, 0}), eInvalidInput);
  EXPECT_EQ(drawing.setCurrentUCS(roof->objectId()), eOk);
  drawing.headerVar(L"UCSNAME", value);
  EXPECT_EQ(value.text(), L"Roof");
}

TEST(SummaryInfo, ComesBackWhole) {
  OdDbDatabase drawing;
  OdDbDatabaseSummaryInfo info{
      L"Title", L"", L"Ann", L"a\nb", L"k", L"http://x", L"Bob", L"3", {{L"Job", L"17"}, {L"", L""}}},
      back;
  EXPECT_EQ(oddbPutSummaryInfo(info, &drawing), eOk);
  EXPECT_EQ(oddbGetSummaryInfo(&drawing, back), eOk);
  EXPECT_EQ(back, info);
}

TEST(VisualStyles, ComeBackFromFilesOfEachForm) {
  OdDbDatabase drawing;
  const auto find = [](const OdDbDatabase& where, const wchar_t* name) {
    return open<OdDbVisualStyle>(where.getVisualStyleDictionary()->getAt(name), OdDb::kForWrite);
  };
  {
    auto style = find(drawing, L"conceptual");
    ASSERT_TRUE(style);
    EXPECT_EQ(style->trait(OdGiVisualStyleProperties::kFaceLightingModel).asInt(), 3);
    EXPECT_NE(style->setTrait(OdGiVisualStyleProperties::kEdgeColor, 7), eOk);  // no colour
    EXPECT_EQ(style->setTrait(OdGiVisualStyleProperties::kEdgeColor, OdCmEntityColor(1, 2, 3)), eOk);
    EXPECT_EQ(style->setTrait(OdGiVisualStyleProperties::kEdgeCreaseAngle, 30), eOk);  // an integer serves as a real
  }
  const std::string path = std::filesystem::temp_directory_path() / "visual-styles.dxf";
  for (OdDb::DwgVersion version : {OdDb::k2007, OdDb::k2018}) {
    ASSERT_EQ(drawing.dxfOut(fromUtf8(path), 16, version), eOk);
    OdDbDatabase back(false);
    ASSERT_EQ(back.dxfIn(fromUtf8(path)), eOk);
    auto style = find(back, L"Conceptual");
    ASSERT_TRUE(style);
    EXPECT_EQ(style->type(), OdGiVisualStyle::kConceptual);
    EXPECT_EQ(style->name(), L"Conceptual");
    EXPECT_EQ(style->trait(OdGiVisualStyleProperties::kEdgeColor).asColor(), OdCmEntityColor(1, 2, 3));
    EXPECT_EQ(style->trait(OdGiVisualStyleProperties::kEdgeCreaseAngle).asDouble(), 30);
  }
  // Some programs write the same known values for all styles: these are replaced, what nobody here knows stays.
  constexpr int unknown = 40;
  for (auto [property, value] : {std::pair(0, 2), {2, 0}, {7, 1}, {8, 4}, {11, 1}, {14, 8}, {unknown, 77}})
    find(drawing, L"Hidden")->setTrait(property, value, property == unknown ? 0 : OdGiVisualStyleProperties::kSet);
  OdDbDatabase back(false);
  ASSERT_EQ(drawing.dxfOut(fromUtf8(path), 16, OdDb::k2018), eOk);
  ASSERT_EQ(back.dxfIn(fromUtf8(path)), eOk);
  EXPECT_EQ(find(back, L"Hidden")->trait(OdGiVisualStyleProperties::kEdgeModel).asInt(), 2);
  EXPECT_EQ(find(back, L"Hidden")->trait(unknown).asInt(), 77);
}
