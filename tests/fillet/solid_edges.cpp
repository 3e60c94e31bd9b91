// Edges of a box, rounded and cut off.
#include "app/command.h"
#include "editor/current_space.h"
#include "solids/solid3d.h"
#include "tests/editor/command_line.h"

// Posts a new box, runs one command on it with typed answers and measures the solid that is left.
class SolidEdges : public CommandLine {
 protected:
  // What is left of a box with edges of 10 around the origin.
  double volumeAfter(const char* command, const wchar_t* answers) {
    auto box = std::make_unique<OdDb3dSolid>();
    box->createBox(10, 10, 10);
    const OdDbObjectId id = lmutads::postToDb(std::move(box));
    // The answers have to be waiting before execute, which reads them.
    type(answers);
    findRegistered<Maker<RxCommand>>(command)()->execute();
    BodyMeasures measures;
    auto solid = open<OdDb3dSolid>(id, OdDb::kForWrite);
    EXPECT_EQ(solid->getMassProp(measures), eOk);
    // A box left behind would lie under the pick point of the next call in the same test.
    solid->erase();
    return measures.volume;
  }
};

TEST_F(SolidEdges, AreRounded) {
  // A radius of 2 takes 2 * 2 - OdaPI * 2 * 2 / 4 = 4 - OdaPI from the section, along an edge of
  // 10.
  EXPECT_NEAR(volumeAfter("CKvFilletCmd", L"0,-5\n2\n\n"), 1000 - (4 - OdaPI) * 10, 1e-6) << utf8(shown);
  EXPECT_NEAR(volumeAfter("CKvFilletCmd", L"0,-5\n50\n\n"), 1000, 1e-6) << "the radius is too large";
  EXPECT_TRUE(wasShown(L"cannot be rounded by so much")) << utf8(shown);
}

TEST_F(SolidEdges, AreCutOff) {
  // Distances of 1 and 2 cut off a triangle of area 1 along an edge of 10.
  EXPECT_NEAR(volumeAfter("CKvChamferCmd", L"0,-5\n\n1\n2\n0,-5\n\n"), 1000 - 10, 1e-6) << utf8(shown);
}
