/*
 * Builds small scenes, gives the current viewport or one on a sheet a visual style, and judges the
 * result by its pixels. Most tests set the view first, so that a known number of units fills the
 * height of the picture and world points can be turned into rows and columns. Styles are records
 * of the drawing that views refer to by id: a trait changed between two pictures shows in the next
 * one. Pixels are 0xAARRGGBB, and colour indices 1 and 3 give the pure red and green that the
 * counts look for.
 */
#include "../editor/command_line.h"

#include "core/path.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/filer.h"
#include "database/styles/layer_record.h"
#include "database/styles/material.h"
#include "database/styles/shown_view.h"
#include "database/styles/visual_style.h"
#include "database/symbol_tables.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "editor/screen_picture.h"
#include "editor/views.h"
#include "entities/face.h"
#include "entities/light.h"
#include "entities/line.h"
#include "entities/picture.h"
#include "entities/polyline.h"
#include "entities/viewport.h"
#include "plot/layout_manager.h"
#include "solids/solid3d.h"
#include "visualstyle/styles.h"

using StylesOfViewports = CommandLine;

// A green face hides a red line behind it, unless the style is a wireframe.
TEST_F(StylesOfViewports, AreSeenInThePicture) {
  ViewState view = currentView();
  view.center = {0, 0};
  view.height = 20;
  setCurrentView(view);
  auto line = std::make_unique<OdDbLine>(OdGePoint3d(-9, 0, -5), OdGePoint3d(9, 0, -5));
  line->setColorIndex(1);
  lmutads::postToDb(std::move(line));
  auto face = std::make_unique<OdDbFace>(OdGePoint3d(-5, -5, 0), OdGePoint3d(5, -5, 0), OdGePoint3d(5, 5, 0),
                                         OdGePoint3d(-5, 5, 0));
  face->setColorIndex(3);
  lmutads::postToDb(std::move(face));

  const auto reds = [] { return std::ranges::count(renderScreen().argb, 0xFFFF0000); };
  const auto greens = [] { return std::ranges::count(renderScreen().argb, 0xFF00FF00); };
  // Counted before a style is set, in the wireframe the drawing starts with. The later counts are
  // compared with these, so the test doesn't depend on the size of the screen.
  const auto lineLength = reds(), outline = greens();
  ASSERT_GT(lineLength, 0);
  setViewportVisualStyleChecked(findVisualStyleByType(OdGiVisualStyle::kHidden));
  // The line is 18 long and the face covers the middle 10, so about 8 of 18, or 44 percent, stay
  // visible.
  EXPECT_LT(reds(), lineLength * 2 / 3) << "the face hides the middle";
  EXPECT_LT(greens(), 2 * outline) << "only its edges show";
  setViewportVisualStyleChecked(findVisualStyleByType(OdGiVisualStyle::kRealistic));
  EXPECT_LT(reds(), lineLength * 2 / 3);
  // With p pixels to a unit the outline has about 40p pixels and the filled square 100p², a ratio
  // of 2.5p. The factor of 20 therefore needs a picture more than 160 pixels high.
  EXPECT_GT(greens(), 20 * outline) << "it is filled";
  setViewportVisualStyleChecked(findVisualStyleByType(OdGiVisualStyle::k2DWireframe));
  // Back in the wireframe the count must be exactly the first one, so nothing of the shaded styles
  // lingers.
  EXPECT_EQ(reds(), lineLength);
}

// A cylinder seen from the side has its seam on its right contour.
TEST_F(StylesOfViewports, DrawTheContoursOfRoundSolids) {
  auto cylinder = std::make_unique<OdDb3dSolid>();
  ASSERT_EQ(cylinder->createFrustum(10, 5, 5, 5), eOk);
  cylinder->setColorIndex(3);
  lmutads::postToDb(std::move(cylinder));
  ViewState view = currentView();
  view.direction = {0, -1, 0};
  // The cylinder reaches from -5 to 5 in Z. With the centre 2 up, the middle row cuts it at Z 2,
  // between the rims, and can meet nothing but its sides.
  view.center = {0, 2};
  view.height = 20;
  setCurrentView(view);
  setViewportVisualStyleChecked(findVisualStyleByType(OdGiVisualStyle::kHidden));

  const Pixels picture = renderScreen();
  const int middle = picture.height / 2;
  const auto greensFrom = [&](int left, int right) {
    int count = 0;
    for (int x = left; x < right; ++x) count += picture.at(x, middle) == 0xFF00FF00;
    return count;
  };
  EXPECT_EQ(greensFrom(0, picture.width / 2), 1);
  // Here seam and contour fall on the same place and must together give one pixel, not two side by
  // side.
  EXPECT_EQ(greensFrom(picture.width / 2, picture.width), 1);
}

// The outline runs around all faces together, also where the edge of one was drawn before the face behind it.
TEST_F(StylesOfViewports, OutlineFacesInAnyOrder) {
  ViewState view = currentView();
  view.center = {0, 0};
  view.height = 20;
  setCurrentView(view);
  setViewportVisualStyleChecked(findVisualStyleByType(OdGiVisualStyle::kConceptual));
  // Posts squares in the order given, with half size d at height -d, so the one of 3 lies in front
  // of the one of 8 whatever the order. They are erased after drawing so that the next call starts
  // with an empty space.
  const auto pictureOf = [](std::initializer_list<double> sizes) {
    std::vector<OdDbObjectId> faces;
    for (double d : sizes)
      faces.push_back(lmutads::postToDb(std::make_unique<OdDbFace>(OdGePoint3d(-d, -d, -d), OdGePoint3d(d, -d, -d),
                                                                   OdGePoint3d(d, d, -d), OdGePoint3d(-d, d, -d))));
    const Pixels picture = renderScreen();
    for (OdDbObjectId face : faces) open<OdDbEntity>(face, OdDb::kForWrite)->erase();
    return picture.argb;
  };
  // In the first picture the small square comes first, when nothing lies behind its edges yet. Its
  // edges must not stay marked as outline once the large one is there.
  EXPECT_EQ(pictureOf({3, 8}), pictureOf({8, 3}));
}

// Seen from straight above, white edges would vanish on the light faces of white objects.
TEST_F(StylesOfViewports, ShowDarkEdgesOnLightFaces) {
  ViewState view = currentView();
  view.center = {0, 0};
  view.height = 20;
  setCurrentView(view);
  setViewportVisualStyleChecked(findVisualStyleByType(OdGiVisualStyle::kConceptual));
  for (const double d : {8.0, 3.0})
    lmutads::postToDb(std::make_unique<OdDbFace>(OdGePoint3d(-d, -d, -d), OdGePoint3d(d, -d, -d), OdGePoint3d(d, d, -d),
                                                 OdGePoint3d(-d, d, -d)));
  const Pixels picture = renderScreen();
  // A quarter of the height is 5 units to either side. The row therefore crosses the edges of the
  // small square at -3 and 3, but not those of the large one at -8 and 8, which makes two dark
  // pixels.
  const int y = picture.height / 2, half = picture.height / 4;
  int dark = 0;
  for (int x = -half; x < half; ++x) dark += picture.at(picture.width / 2 + x, y) == 0xFF000000;
  EXPECT_EQ(dark, 2);
}

// Some programs write the same lit faces for all styles, whatever they are called.
TEST(VisualStyles, AreWhatTheirTypeSaysWhenNobodySetThem) {
  using namespace OdGiVisualStyleProperties;
  const OdString path = joinPath(temporaryFolder(), L"styles.dxf");
  OdDbDatabase written, read(false);
  for (const wchar_t* name : {L"Hidden", L"Wireframe"}) {
    const auto style = written.getVisualStyleDictionary()->getAt<OdDbVisualStyle>(name, OdDb::kForWrite);
    // Both styles get the same values, so after reading just the type can tell them apart.
    style->setTrait(kFaceLightingModel, 2);
    style->setTrait(kFaceColorMode, 0);
    style->setTrait(kEdgeModel, 1);
    style->setTrait(kEdgeStyles, 4);
    style->setTrait(kEdgeObscuredLinePattern, 1);
    style->setTrait(kEdgeModifiers, 8);
    // One value that differs from the common set marks this style as changed on purpose, so its
    // lighting must come back as written, 2, while the untouched Hidden gets 1 from its type.
    if (style->type() == OdGiVisualStyle::k3DWireframe) style->setTrait(kEdgeModifiers, 1);  // somebody did
  }
  ASSERT_EQ(written.dxfOut(path, 16, OdDb::k2018), eOk);
  ASSERT_EQ(read.dxfIn(path), eOk);
  const auto lighting = [&](const wchar_t* name) {
    const auto style = read.getVisualStyleDictionary()->getAt<OdDbVisualStyle>(name, OdDb::kForRead);
    return style->trait(kFaceLightingModel).asInt();
  };
  EXPECT_EQ(lighting(L"Hidden"), 1);
  EXPECT_EQ(lighting(L"Wireframe"), 2);
}

// The face below a lamp is brighter in the middle, more so the stronger the lamp; one that lights nothing changes
// nothing.
TEST_F(StylesOfViewports, ShowWhereLightsFall) {
  // Switches off the light that is there without lamps, which would brighten the face evenly and
  // hide what the lamp does.
  lmutads::setVar(L"DEFAULTLIGHTING", 0);
  const auto lamp = [](double height, double candela) {
    auto made = std::make_unique<OdDbLight>();
    made->setLightType(OdDbLight::kPoint);
    made->setPosition({0, 0, height});
    made->setOn(true);
    made->setPhysicalIntensity(candela);
    return lmutads::postToDb(std::move(made));
  };
  const OdDbObjectId above = lamp(4, 1500);
  lmutads::postToDb(std::make_unique<OdDbFace>(OdGePoint3d(-9, -9, 0), OdGePoint3d(9, -9, 0), OdGePoint3d(9, 9, 0),
                                               OdGePoint3d(-9, 9, 0)));
  ViewState view = currentView();
  view.center = {0, 0};
  view.height = 20;
  setCurrentView(view);
  setViewportVisualStyleChecked(findVisualStyleByType(OdGiVisualStyle::kRealistic));
  // Samples a point the given share of the height away in both directions. In a view 20 high, 0.1
  // is (2, 2) units and 0.4 is (8, 8), still on the face. From a lamp 4 up these are about 4.9 and
  // 12 away.
  const auto brightness = [&](double aside) {  // green, of 255
    const Pixels picture = renderScreen();
    const int away = int(picture.height * aside);
    return int(picture.at(picture.width / 2 + away, picture.height / 2 + away) >> 8 & 255);
  };
  const int middle = brightness(0.1), edge = brightness(0.4);
  EXPECT_GT(middle, edge + 50);
  // Far behind the face, this lamp adds nothing to it. The brightness must stay exactly equal, so
  // its mere presence may not alter how the others are weighed.
  lamp(-900000, 1500);
  EXPECT_EQ(brightness(0.1), middle);
  open<OdDbLight>(above, OdDb::kForWrite)->setPhysicalIntensity(300);
  const int weak = brightness(0.1);
  EXPECT_LT(weak, middle - 50);
  // A lamp that shines equally in all directions sends its candela times 4 pi as lumens: 300
  // candela are about 3770 lumens. Both must give the same brightness.
  constexpr double around = 4 * OdaPI;
  open<OdDbLight>(above, OdDb::kForWrite)->setPhysicalIntensityMethod(OdDbLight::kLumen);
  open<OdDbLight>(above, OdDb::kForWrite)->setPhysicalIntensity(300 * around);
  EXPECT_EQ(brightness(0.1), weak);
  open<OdDbLight>(above, OdDb::kForWrite)->setLightType(OdDbLight::kSpot);
  open<OdDbLight>(above, OdDb::kForWrite)->setTargetLocation({0, 0, 5});
  // With position and target in one point there is no direction left to aim along. The target is
  // set first, so that moving the lamp is what brings them together.
  open<OdDbLight>(above, OdDb::kForWrite)->setPosition({0, 0, 5});
  EXPECT_GT(brightness(0), brightness(0.4) + 50) << "moved onto its target it shines down";
}

// A plate 10 above the floor keeps the light away from what lies 3.5 to the left of it and 5 below, and from there
// alone.
TEST_F(StylesOfViewports, CastShadowsAsAsked) {
  const auto square = [](double size, double z) {
    auto face = std::make_unique<OdDbFace>(OdGePoint3d(-size, -size, z), OdGePoint3d(size, -size, z),
                                           OdGePoint3d(size, size, z), OdGePoint3d(-size, size, z));
    face->setColorIndex(3);
    return lmutads::postToDb(std::move(face));
  };
  const OdDbObjectId floor = square(20, 0);
  square(2, 10);
  ViewState view = currentView();
  view.center = {0, 0};
  view.height = 50;
  setCurrentView(view);
  const OdDbObjectId style = findVisualStyleByType(OdGiVisualStyle::kRealistic);
  setViewportVisualStyleChecked(style);
  // Takes x and y in units from the middle of a view 50 high. Rows count downwards, hence the
  // minus before y. The trait is set on the shared style before drawing, so each call shows its
  // own kind of shadow.
  const auto green = [&](int shadows, double x, double y) {
    open<OdDbVisualStyle>(style, OdDb::kForWrite)->setTrait(OdGiVisualStyleProperties::kDisplayShadowType, shadows);
    const Pixels picture = renderScreen();
    const double scale = picture.height / 50.0;
    return int(picture.at(int(picture.width / 2.0 + x * scale), int(picture.height / 2.0 - y * scale)) >> 8 & 255);
  };
  // The order matters: these are passed as the values of the trait, 0 to 2.
  enum { kNone, kOnGround, kOnFaces };
  const int lit = green(kNone, -3.5, -5);
  EXPECT_LT(green(kOnFaces, -3.5, -5), lit * 2 / 3);
  // The shadow is as large as the plate, 2 to either side of (-3.5, -5). At (0, 0) the plate
  // itself is seen, and the other two points lie on the floor outside the shadow.
  for (const OdGePoint2d at : {OdGePoint2d(0, 0), OdGePoint2d(-8, -5), OdGePoint2d(5, 7)})
    EXPECT_EQ(green(kOnFaces, at.x, at.y), lit);
  open<OdDbFace>(floor, OdDb::kForWrite)->erase();
  // With the floor gone no face catches the shadow and the black background shows. The ground
  // needs no object: it appears where the shadow falls, lighter than the background, and not at
  // (8, 8).
  EXPECT_EQ(green(kOnFaces, -3.5, -5), 0);
  EXPECT_GT(green(kOnGround, -3.5, -5), 20);
  EXPECT_EQ(green(kOnGround, 8, 8), 0);
}

// A lamp 10 above the floor and a plate halfway: its shadow is twice as large. It falls also on a floor that reaches
// behind the eye.
TEST_F(StylesOfViewports, CastTheShadowsOfLamps) {
  lmutads::setVar(L"DEFAULTLIGHTING", 0);
  const auto square = [](double size, double z) {
    auto face = std::make_unique<OdDbFace>(OdGePoint3d(-size, -size, z), OdGePoint3d(size, -size, z),
                                           OdGePoint3d(size, size, z), OdGePoint3d(-size, size, z));
    face->setColorIndex(3);
    return lmutads::postToDb(std::move(face));
  };
  // The lamp is 10 up and the plate, 2 to either side, is 5 below it, so the shadow reaches 10 / 5
  // * 2 = 4 to either side. Thus (3, 3) lies in it, yet beyond the plate when seen from above, and
  // (5, 5) lies outside.
  const OdDbObjectId floor = square(100, 0), plate = square(2, 5);
  auto made = std::make_unique<OdDbLight>();
  made->setLightType(OdDbLight::kPoint);
  made->setPosition({0, 0, 10});
  const OdDbObjectId lamp = lmutads::postToDb(std::move(made));
  const OdDbObjectId style = findVisualStyleByType(OdGiVisualStyle::kRealistic);
  setViewportVisualStyleChecked(style);
  // 2 is the value called kOnFaces in the test before.
  open<OdDbVisualStyle>(style, OdDb::kForWrite)->setTrait(OdGiVisualStyleProperties::kDisplayShadowType, 2);
  const auto green = [](double x, double y) {
    const Pixels picture = renderScreen();
    // Goes through the current view, so the same floor point is found from above and in
    // perspective. The projected y counts from the bottom and rows from the top; -1 says that the
    // point can't be projected.
    const auto seen = currentGsView().project({x, y, 0});
    return seen ? int(picture.at(int(seen->x), picture.height - 1 - int(seen->y)) >> 8 & 255) : -1;
  };
  ViewState view = currentView();
  view.center = {0, 0};
  view.height = 40;
  for (const bool isPerspective : {false, true}) {
    if (isPerspective) {
      // A low eye in perspective: part of the large floor lies behind it, where points can't be
      // projected, and must still be cut and shaded correctly.
      view.direction = {0, -1, 0.2};
      view.perspective = true;
    }
    setCurrentView(view);
    const int shade = green(3, 3), beside = green(5, 5);
    EXPECT_GT(beside, 2 * shade);
    open<OdDbLight>(lamp, OdDb::kForWrite)->setShadowParameters(OdGiShadowParameters{false});
    // Without a shadow (3, 3) is even brighter than (5, 5), since it is nearer to the lamp: about
    // 10.9 against 12.2.
    EXPECT_GT(green(3, 3), beside);
    EXPECT_EQ(green(5, 5), beside);
    // Put back for the second round and for the checks after the loop, which need the shadow.
    open<OdDbLight>(lamp, OdDb::kForWrite)->setShadowParameters(OdGiShadowParameters{true});
  }
  // Passed to setShadowMode() as 0 to 2, so the order matters.
  enum { kCastsAndReceives, kCasts, kReceives };
  // Measured again: the view is now the one in perspective, and the value from the loop is gone.
  const int shade = green(3, 3);
  open<OdDbEntity>(floor, OdDb::kForWrite)->setShadowMode(kCasts);
  EXPECT_GT(green(3, 3), 2 * shade) << "no shadow falls on it";
  open<OdDbEntity>(floor, OdDb::kForWrite)->setShadowMode(kCastsAndReceives);
  // The plate no longer casts while the floor receives again, so the light at (3, 3) now comes
  // from the other side of the rule.
  open<OdDbEntity>(plate, OdDb::kForWrite)->setShadowMode(kReceives);
  const int lit = green(3, 3);
  EXPECT_GT(lit, green(5, 5));
  auto layer = std::make_unique<OdDbLayerTableRecord>();
  layer->setName(L"Evening");
  layer->setIsFrozen(true);
  // The layer has to be in the table before the lamp is put on it by name.
  curDatabase()->getLayerTable(OdDb::kForWrite)->add(std::move(layer));
  open<OdDbEntity>(lamp, OdDb::kForWrite)->setLayer(L"Evening");
  EXPECT_LT(green(3, 3), lit / 2) << "a lamp on a frozen layer doesn't shine";
}

// The legs of a table don't show through its board, however thin that is and however far it lies from the target.
TEST_F(StylesOfViewports, HideWhatLiesCloselyBelow) {
  auto board = std::make_unique<OdDb3dSolid>(), leg = std::make_unique<OdDb3dSolid>();
  board->createBox(200, 100, 2);
  leg->createBox(20, 20, 70);
  board->setColorIndex(3);
  leg->setColorIndex(1);
  // Boxes are made around the origin. Moved like this, the board takes up Z 0 to 2 and the leg -70
  // to 0, so they touch and just 2 units separate the top of the leg from the visible face.
  board->transformBy(OdGeMatrix3d::translation({0, 0, 1}));
  leg->transformBy(OdGeMatrix3d::translation({0, 0, -35}));
  lmutads::postToDb(std::move(leg));
  lmutads::postToDb(std::move(board));
  ViewState view = currentView();
  view.center = {0, 0};
  // One pixel is 1.5 units here, so the thickness of the board is little more than a pixel. A
  // tolerance in depth that lets edges win over their faces must stay smaller than that.
  view.height = 1.5 * screenSize().y;
  setCurrentView(view);
  setViewportVisualStyleChecked(findVisualStyleByType(OdGiVisualStyle::kHidden));
  EXPECT_EQ(std::ranges::count(renderScreen().argb, 0xFFFF0000), 0);
  // Near 1e9 a float moves in steps of 64. Depths measured from such a target in single precision
  // would merge board and leg.
  view.target.z = -1e9;
  setCurrentView(view);
  EXPECT_EQ(std::ranges::count(renderScreen().argb, 0xFFFF0000), 0);
}

// What is made of blue glass is blue in a realistic picture, and green in a style without materials.
TEST_F(StylesOfViewports, ShowMaterialsWhereTheyAskForThem) {
  auto glass = std::make_unique<OdDbMaterial>();
  glass->setDiffuse({true, 1, OdCmEntityColor(0, 0, 255)}, {});
  const OdDbObjectId material =
      curDatabase()->getMaterialDictionary(OdDb::kForWrite)->setAt(L"Glass", std::move(glass))->objectId();
  auto face = std::make_unique<OdDbFace>(OdGePoint3d(-5, -5, 0), OdGePoint3d(5, -5, 0), OdGePoint3d(5, 5, 0),
                                         OdGePoint3d(-5, 5, 0));
  face->setColorIndex(3);
  face->setMaterial(material);
  lmutads::postToDb(std::move(face));
  ViewState view = currentView();
  view.center = {0, 0};
  view.height = 20;
  setCurrentView(view);
  const auto middle = [] {
    const Pixels picture = renderScreen();
    // The point must still lie on the face, which reaches a quarter of the height from the middle:
    // 100 pixels to the right needs a picture more than 400 high.
    return picture.at(picture.width / 2 + 100, picture.height / 2 + 50) & 0xFFFFFF;  // beside the UCS icon
  };
  setViewportVisualStyleChecked(findVisualStyleByType(OdGiVisualStyle::kRealistic));
  EXPECT_EQ(middle(), 0x0000FFu);
  setViewportVisualStyleChecked(findVisualStyleByType(OdGiVisualStyle::kShadedWithEdges));
  EXPECT_EQ(middle() & 0x0000FF, 0u);
}

// On a sheet each viewport has its own style, and shades nothing beyond its frame.
TEST_F(StylesOfViewports, AreSeenOnSheets) {
  auto face = std::make_unique<OdDbFace>(OdGePoint3d(-50, -50, 0), OdGePoint3d(50, -50, 0), OdGePoint3d(50, 50, 0),
                                         OdGePoint3d(-50, 50, 0));
  face->setColorIndex(3);
  lmutads::postToDb(std::move(face));
  layoutManager()->setCurrentLayout(L"Layout1");
  const OdDbObjectId sheet = lmutads::getCurrentSpaceId();
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(sheet)->viewports())
    if (!isPaperSpaceViewport(id)) open<OdDbViewport>(id, OdDb::kForWrite)->erase();
  OdDbObjectId viewports[2];
  for (int i = 0; i < 2; ++i) {
    auto made = std::make_unique<OdDbViewport>();
    // The frames cover x 10 to 90 and 110 to 190. The face is 100 wide and each view shows 80 of
    // it, so a shaded frame is filled completely.
    made->setCenterPoint({50.0 + 100 * i, 50, 0});
    made->setWidth(80);
    made->setHeight(80);
    viewports[i] = lmutads::postToDb(std::move(made));
    auto viewport = open<OdDbViewport>(viewports[i], OdDb::kForWrite);
    auto view = viewport->view();
    view.center = {0, 0};
    view.height = 80;
    view.renderMode = i ? OdGsView::kFlatShaded : OdGsView::k2DOptimized;
    viewport->setView(view);
    viewport->setOn();
  }
  OdGsView view;
  view.setSize(200, 100);
  // 100 units on 100 pixels: positions in the picture are those on the sheet.
  view.setView({100, 50, 0}, {0, 0, 1}, 0, {0, 0}, 100);
  const Pixels picture = drawPicture(view, sheet, 200, 100);
  // The shaded frame has 6400 pixels. The tolerance of 400 leaves room for its border, about 320
  // pixels long, and for edges drawn in other colours.
  EXPECT_NEAR(double(std::ranges::count(picture.argb, 0xFF00FF00)), 80 * 80, 400);
  EXPECT_EQ(picture.at(150, 50), 0xFF00FF00);
  EXPECT_NE(picture.at(50, 50), 0xFF00FF00);
  // Beyond the frame, which ends at 190. Unclipped, the face would reach 200 and cover this point.
  EXPECT_NE(picture.at(195, 50), 0xFF00FF00);
}

// Through a viewport in perspective what lies far behind the target shows as far aside as the frame reaches.
TEST_F(StylesOfViewports, ShowDistantThingsInPerspectiveOnSheets) {
  auto wall = std::make_unique<OdDbFace>(OdGePoint3d(-900, -900, -500), OdGePoint3d(900, -900, -500),
                                         OdGePoint3d(900, 900, -500), OdGePoint3d(-900, 900, -500));
  wall->setColorIndex(3);
  lmutads::postToDb(std::move(wall));
  layoutManager()->setCurrentLayout(L"Layout1");
  auto made = std::make_unique<OdDbViewport>();
  made->setCenterPoint({50, 50, 0});
  made->setWidth(80);
  made->setHeight(80);
  const OdDbObjectId id = lmutads::postToDb(std::move(made));
  auto viewport = open<OdDbViewport>(id, OdDb::kForWrite);
  auto values = viewport->view();
  values.center = {0, 0};
  values.height = 80;
  values.perspective = true;
  values.renderMode = OdGsView::kFlatShaded;
  viewport->setView(values);
  viewport->setOn();
  viewport.close();
  OdGsView sheet;
  sheet.setSize(100, 100);
  sheet.setView({50, 50, 0}, {0, 0, 1}, 0, {0, 0}, 100);
  // 5 units inside the corner of the frame, which begins at 10. If the wall were cut to the 80 by
  // 80 seen at the target, perspective would shrink that piece and leave this corner empty.
  EXPECT_EQ(drawPicture(sheet, lmutads::getCurrentSpaceId(), 100, 100).at(15, 15), 0xFF00FF00);
}

// A wide line with arcs shows whole, and the shades of a sphere flow: no facet has an edge.
TEST_F(StylesOfViewports, ShadeRoundThings) {
  auto ring = std::make_unique<OdDbPolyline>();
  // A bulge of 1 is a half circle, so the two vertices make a full ring of radius 5 around (-25,
  // 0), 2 wide.
  ring->addVertexAt(0, {-30, 0}, 1, 2, 2);
  ring->addVertexAt(1, {-20, 0}, 1, 2, 2);
  ring->setClosed(true);
  ring->setColorIndex(3);
  lmutads::postToDb(std::move(ring));
  auto sphere = std::make_unique<OdDb3dSolid>();
  sphere->createSphere(8);
  lmutads::postToDb(std::move(sphere));
  ViewState view = currentView();
  view.center = {-10, 0};
  view.height = 40;
  setCurrentView(view);
  const auto greens = [] { return std::ranges::count(renderScreen().argb, 0xFF00FF00); };
  const auto whole = greens();
  setViewportVisualStyleChecked(findVisualStyleByType(OdGiVisualStyle::kRealistic));
  // The ring is filled in the wireframe already, so shading it must leave nearly the same number
  // of pure green pixels.
  EXPECT_NEAR(double(greens()), double(whole), 0.05 * double(whole));
  const Pixels picture = renderScreen();
  const double pixels = picture.height / 40.0;
  // The view is centred at x -10, so 10 units to the right is the middle of the sphere. The row
  // runs 3 units off its centre and 6 to either side, at most 6.7 from the middle, which stays
  // clear of the contour at 8 where the shade drops steeply.
  const int row = int(picture.height / 2 + 3 * pixels), middle = int(picture.width / 2 + 10 * pixels);
  for (int x = int(middle - 6 * pixels); x < int(middle + 6 * pixels); ++x)
    EXPECT_LE(std::abs(int(picture.at(x, row) & 255) - int(picture.at(x + 1, row) & 255)), 3) << x;
}

// Black pens would leave no shapes in shaded faces. Exact colours have no pen, but the page is to be without colour.
TEST_F(StylesOfViewports, ShadeInGrayForBlackPens) {
  for (const OdCmEntityColor& color : {OdCmEntityColor::fromIndex(1), OdCmEntityColor(200, 30, 100)}) {
    auto ball = std::make_unique<OdDb3dSolid>();
    ASSERT_EQ(ball->createSphere(5), eOk);
    ball->setColor(OdCmColor(color));
    const OdDbObjectId id = lmutads::postToDb(std::move(ball));
    const OdDbObjectId space = document->database()->getModelSpaceId();
    OdGsView view = viewOfAll(space, 100, 100);
    view.faces = facesOf(findVisualStyleByType(OdGiVisualStyle::kConceptual));
    PictureOptions options;
    PlotPen black;
    black.rgb = 0;
    // One black pen for each index from 1 to 255. The exact colour of the second ball matches none
    // of them, so there the last argument has to bring the gray.
    const PlotPens pens{std::vector<PlotPen>(255, black), {}, true};
    options.background = 0xFFFFFFFF;
    options.pens = &pens;
    std::set<uint32_t> shades;
    for (const uint32_t argb : drawPicture(view, space, 100, 100, options).argb) shades.insert(argb & 0xFFFFFF);
    // 0x10101 times n is a colour whose three parts are all n, for example 0x808080 for 128. So no
    // remainder means gray.
    EXPECT_TRUE(std::ranges::all_of(shades, [](uint32_t rgb) { return rgb % 0x10101 == 0; }));
    // A ball painted in plain black would leave hardly more than two shades.
    EXPECT_GT(shades.size(), 20u);
    // The second ball must not share the space with the first, or the coloured one would be drawn
    // along with it.
    open<OdDbEntity>(id, OdDb::kForWrite)->erase();
  }
}
