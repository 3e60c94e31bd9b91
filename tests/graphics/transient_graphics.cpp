#include "graphics/transient_graphics.h"

#include <gtest/gtest.h>

#include "entities/solid.h"
#include "graphics/view.h"

namespace {
std::unique_ptr<OdDbSolid> square(double x, int color) {
  auto made = std::make_unique<OdDbSolid>(OdGePoint3d(x, 0, 0), OdGePoint3d(x + 10, 0, 0), OdGePoint3d(x, 10, 0),
                                          OdGePoint3d(x + 10, 10, 0));
  made->setColorIndex(color);
  return made;
}
}  // namespace

TEST(TransientGraphics, OutlivesWhatItShows) {
  OdGsView view;
  view.setView({0, 0, 1}, {0, 0, 0}, {0, 1, 0}, 100, 100);
  TransientGraphics graphics;
  auto first = square(0, 1), second = square(20, 3);
  graphics.add(first.get(), TransientGraphics::kAsIs, view);
  graphics.save();
  graphics.add(second.get(), TransientGraphics::kRemoved, view);
  second.reset();
  EXPECT_EQ(graphics.drawables().size(), 2u);
  graphics.restore();
  ASSERT_EQ(graphics.drawables().size(), 1u);
  graphics.remove(first.get());
  EXPECT_TRUE(graphics.drawables().empty());
}
