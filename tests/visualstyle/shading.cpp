#include "../editor/command_line.h"

#include "database/styles/visual_style.h"
#include "editor/current_space.h"
#include "editor/screen_picture.h"
#include "editor/views.h"
#include "entities/face.h"
#include "entities/line.h"
#include "visualstyle/styles.h"

using StylesOfViewports = CommandLine;

// A green face hides a red line behind it, unless the style is a wireframe.
TEST_F(StylesOfViewports, AreSeenInThePicture) {
  ViewState view = currentView();
  view.center = {0, 0}, view.height = 20;
  setCurrentView(view);
  auto line = std::make_unique<OdDbLine>(OdGePoint3d(-9, 0, -5), OdGePoint3d(9, 0, -5));
  line->setColorIndex(1);
  lmutads::postToDb(std::move(line));
  auto face = std::make_unique<OdDbFace>(OdGePoint3d(-5, -5, 0), OdGePoint3d(5, -5, 0), OdGePoint3d(5, 5, 0),
                                         OdGePoint3d(-5, 5, 0));
  face->setColorIndex(3);
  lmutads::postToDb(std::move(face));

  const auto reds = [] { return std::ranges::count(pictureOfScreen().argb, 0xFFFF0000); };
  const auto greens = [] { return std::ranges::count(pictureOfScreen().argb, 0xFF00FF00); };
  const auto lineLength = reds(), outline = greens();
  ASSERT_GT(lineLength, 0);
  setViewportVisualStyleChecked(findVisualStyleByType(OdGiVisualStyle::kHidden));
  EXPECT_LT(reds(), lineLength * 2 / 3) << "the face hides the middle";
  EXPECT_LT(greens(), 2 * outline) << "only its edges show";
  setViewportVisualStyleChecked(findVisualStyleByType(OdGiVisualStyle::kRealistic));
  EXPECT_LT(reds(), lineLength * 2 / 3);
  EXPECT_GT(greens(), 20 * outline) << "it is filled";
  setViewportVisualStyleChecked(findVisualStyleByType(OdGiVisualStyle::k2DWireframe));
  EXPECT_EQ(reds(), lineLength);
}
