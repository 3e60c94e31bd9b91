// Views shown in windows, and what commands show over them for a while.
#include "entities/device.h"

#include <gtest/gtest.h>

#include "entities/solid.h"
#include "graphics/transient_graphics.h"
#include "windows/main_window.h"
#include "windows/painter.h"

namespace {
// The third and fourth corners lie above the first and second, as a solid expects them. Going
// round the outline instead would draw two triangles meeting at a point.
std::unique_ptr<OdDbSolid> square(double x, int color) {
  auto made = std::make_unique<OdDbSolid>(OdGePoint3d(x, 0, 0), OdGePoint3d(x + 10, 0, 0), OdGePoint3d(x, 10, 0),
                                          OdGePoint3d(x + 10, 10, 0));
  made->setColorIndex(color);
  return made;
}
}  // namespace

TEST(Device, ShowsItsViews) {
  const HWND window = drawingView()->GetSafeHwnd();
  OdGsDevice device(window);
  device.setBackgroundColor(0x00FF0000);  // blue
  OdGsView view;
  device.addView(&view);
  auto shown = square(-5, 1);
  view.add(shown.get());
  view.zoomExtents({-20, -5, 0}, {20, 15, 0});
  device.update();
  auto middle = [&] {
    const Pixels& pixels = windowPixels(window);
    // Window pixels hold red in the high byte and the background colour above holds blue there, so
    // the same blue reads 0x0000FF here. The mask drops the unused top byte.
    return pixels.at(pixels.width / 2, pixels.height / 2) & 0xFFFFFF;
  };
  EXPECT_EQ(middle(), 0xFF0000u);
  EXPECT_TRUE(view.erase(shown.get()));
  device.update();
  EXPECT_EQ(middle(), 0x0000FFu);
}

TEST(TransientGraphics, OutlivesWhatItShows) {
  OdGsView view;
  view.setView({0, 0, 1}, {0, 0, 0}, {0, 1, 0}, 100, 100);
  TransientGraphics graphics;
  auto first = square(0, 1), second = square(20, 3);
  graphics.add(first.get(), TransientGraphics::kAsIs, view);
  graphics.save();
  graphics.add(second.get(), TransientGraphics::kRemoved, view);
  // The entity is destroyed while it is still on show, and the list must keep its entry.
  second.reset();
  EXPECT_EQ(graphics.drawables().size(), 2u);
  // Drops what was added since save, which leaves the first square. That one is then removed by
  // its address.
  graphics.restore();
  ASSERT_EQ(graphics.drawables().size(), 1u);
  graphics.remove(first.get());
  EXPECT_TRUE(graphics.drawables().empty());
}
