/*
 * Draws the screen and reads single pixels to see whether the grips of an array are shown, and
 * whether they vanish with the object that shows them.
 */
#include "array/array_grips.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/screen_picture.h"
#include "entities/circle.h"
#include "tests/editor/command_line.h"

// While an array is made its grips show, in the middle of circles for instance.
TEST_F(CommandLine, ArraysShowTheirGrips) {
  // With a radius of 10 the circle leaves its centre dark, so a lit pixel there comes from a grip.
  const OdDbObjectId source = lmutads::postToDb(std::make_unique<OdDbCircle>(OdGePoint3d(), OdGeVector3d::kZAxis, 10));
  OdDbObjectId array, body;
  auto parameters = std::make_unique<OdDbAssocArrayRectangularParameters>(40, 40);
  ASSERT_EQ(OdDbAssocArrayActionBody::createInstance({source}, nullptr, std::move(parameters), array, body), eOk);
  const auto isLit = [](const OdGePoint3d& point) {
    const Pixels picture = renderScreen();
    const OdGePoint2d at = lmtfWorld2Screen(point);
    // Pixels lie row by row; opaque black is the background.
    return picture.argb[size_t(int(at.y) * picture.width + int(at.x))] != 0xFF000000;
  };
  {
    // The grips last as long as this scope, and the check after it expects darkness again.
    ShownArrayGrips grips;
    grips.show(body);
    EXPECT_TRUE(isLit({0, 0, 0}));
    EXPECT_TRUE(isLit({40, 0, 0}));
    EXPECT_FALSE(isLit({40, 40, 0}));
  }
  EXPECT_FALSE(isLit({40, 0, 0}));
}
