/*
 * Cuts a box with a live section whose looks are set one by one, then checks what is drawn. The
 * first half collects colours and line properties through a vectorizer of its own; the second
 * looks at pixels of a shaded picture. Settings made in the first half stay in force in the
 * second.
 */
#include <set>

#include "entities/picture.h"
#include "graphics/vectorizer.h"
#include "graphics/view.h"
#include "solids/section_plane.h"
#include "solids/section_settings.h"
#include "solids/solid3d.h"
#include "tests/entities/drawing_test.h"

namespace {

using Settings = OdDbSectionSettings;

// The colours of filled areas and of lines, with the linetype scale and transparency of the lines.
class Colors final : public OdGiBaseVectorizer {
 public:
  explicit Colors(const OdGsView& view) : OdGiBaseVectorizer(view) {}
  std::set<int> filled;
  // Being a set, it holds equal lines once, however many edges are drawn alike.
  std::set<std::tuple<int, double, int>> lines;

 private:
  void lineOut(Points, bool) override {
    lines.emplace(traits().color(), traits().lineTypeScale(), traits().transparency().alpha());
  }
  void fillOut(std::span<const OdGePoint3dArray>, const Fill&) override { filled.insert(traits().color()); }
};

struct LiveSections : DrawingTest {};

TEST_F(LiveSections, LookAsTheirSettingsSay) {
  setWorkingDatabase(&drawing);
  auto solid = std::make_unique<OdDb3dSolid>();
  solid->createBox(10, 10, 10);
  solid->setColorIndex(7);
  const OdDbObjectId box = add(std::move(solid));
  auto plane = std::make_unique<OdDbSection>();
  // The section line runs along x = 0 and reaches 20 to either side, well past the box, so it cuts
  // right through.
  plane->setVertices({{0, -20, 0}, {0, 20, 0}});
  const auto section = open<OdDbSection>(add(std::move(plane)), OdDb::kForWrite);
  section->enableLiveSection(true);
  const auto set = [&](int geometry, int color, const std::function<void(Settings::Look&)>& more) {
    const auto settings = open<Settings>(section->getSettings(), OdDb::kForWrite);
    // The look is read first and written back as a whole, so that whatever the caller doesn't
    // change keeps its value.
    Settings::Look look = settings->look(Settings::kLiveSection, geometry);
    look.color.setColorIndex(color);
    more(look);
    ASSERT_EQ(settings->setLook(Settings::kLiveSection, geometry, look), eOk);
  };
  set(Settings::kIntersectionFill, 1, [](Settings::Look& look) { look.isHatched = false; });
  set(Settings::kIntersectionBoundary, 5, [](Settings::Look& look) { look.linetypeScale = 3; });
  set(Settings::kForegroundGeometry, 3, [](Settings::Look& look) {
    look.isVisible = true;
    look.edgeTransparency = 80;
  });
  const OdGsView view;
  Colors seen(view);
  seen.geometry().draw(open<OdDbEntity>(box).get());
  EXPECT_EQ(seen.filled, std::set{1});
  const int opaque = OdCmTransparency().alpha(), faint = OdCmTransparency::fromPercent(80).alpha();
  // Colour 3 is the part in front, faint by its 80 percent; 5 is the rim of the cut with linetype
  // scale 3; 7 is what remains of the solid, in its own colour.
  EXPECT_EQ(seen.lines, (std::set<std::tuple<int, double, int>>{{3, 1, faint}, {5, 3, opaque}, {7, 1, opaque}}));

  // Shaded views without edges show the outline and the fill of the cut, too.
  set(Settings::kForegroundGeometry, 3, [](Settings::Look& look) { look.isVisible = false; });
  OdGsView shaded;
  // The view looks along the x axis straight at the cut. It shows 20 units on 100 pixels, so the
  // cut, 10 wide, covers about pixels 25 to 75, and (50, 50) lies in its middle.
  shaded.setView({50, 0, 0}, {0, 0, 0}, {0, 0, 1}, 20, 20);
  shaded.faces.emplace().hasEdges = false;
  const auto solidItself = open<OdDbEntity>(box);
  const Pixels picture = drawPicture(shaded, {solidItself.get()}, 100, 100, 0xFF000000);
  const std::set<uint32_t> colors(picture.argb.begin(), picture.argb.end());
  // Opaque blue is colour 5, the rim of the cut.
  EXPECT_TRUE(colors.contains(0xFF0000FF));
  // Red over the white of the solid: 255 stays, and 0 and 255 meet at 128, which is 0x80.
  EXPECT_EQ(picture.at(50, 50), 0xFFFF8080) << "half transparent red";
}

}  // namespace
