// Corners, copies and vertices in a UCS that stands upright, looked at from the front.
#include "app/command.h"
#include "database/block_record.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/views.h"
#include "entities/line.h"
#include "entities/polyline.h"
#include "tests/editor/command_line.h"
#include "tests/entities/sketch.h"

// Tests speak in UCS coordinates throughout: line() takes them to the world when it draws, and
// run() brings copies of the results back before they are written as text.
class UprightUcs : public CommandLine {
 protected:
  // X goes along the world's Y axis, Y upwards.
  UprightUcs() {
    kvedSetCurrentUCS(
        OdGeMatrix3d::coordSystem({5, 0, 0}, OdGeVector3d::kYAxis, OdGeVector3d::kZAxis, OdGeVector3d::kXAxis));
    ViewState view = currentView();
    // The view looks along the normal of the UCS and is 40 high around 5,5, so the typed points
    // lie within it.
    view.direction = OdGeVector3d::kXAxis;
    view.target = {5, 0, 0};
    view.center = {5, 5};
    view.height = 40;
    setCurrentView(view);
  }
  void line(const OdGePoint3d& from, const OdGePoint3d& to) {
    auto line = std::make_unique<OdDbLine>(kvdbUcs2Wcs(from), kvdbUcs2Wcs(to));
    line->setNormal(ucsNormalVector());
    lmutads::postToDb(std::move(line));
  }
  std::string run(const char* command, const wchar_t* answers) {
    type(answers);
    findRegistered<Maker<RxCommand>>(command)()->execute();
    std::string all;
    auto space = open<OdDbBlockTableRecord>(curDatabase()->currentSpaceId());
    // The expected texts rely on the order in which the block gives its entities.
    for (OdDbObjectId id : space->newIterator()) {
      // A copy is transformed, so the drawing itself stays as the command left it.
      auto copy = cloneOf(*open<OdDbEntity>(id));
      copy->transformBy(kvedGetCurrentUCS().inverse());
      all += (all.empty() ? "" : " | ") + sketch(copy.get());
    }
    return all;
  }
};

TEST_F(UprightUcs, HasRoundCorners) {
  line({0, 0, 0}, {10, 0, 0});
  line({0, 0, 0}, {0, 10, 0});
  // Both lines lose 2 at the corner, and the arc around 2,2 joins 0,2 at 180 degrees to 2,0 at
  // 270.
  EXPECT_EQ(run("CKvFilletCmd", L"R 2 5,0 0,5\n"), "line 2,0 10,0 | line 0,2 0,10 | arc 2,2 r2 180..270")
      << utf8(shown);
}

TEST_F(UprightUcs, OffsetsToThePickedSide) {
  line({0, 0, 0}, {10, 0, 0});
  // The answers are the distance, a point on the line and a point on the side where the copy goes.
  EXPECT_EQ(run("tarnOffsetCmd", L"2 5,0 5,5\n\n"), "line 0,0 10,0 | line 0,2 10,2") << utf8(shown);
}

TEST_F(UprightUcs, MovesAndJoinsPolylines) {
  line({0, 0, 0}, {10, 0, 0});
  line({10, 0, 0}, {10, 10, 0});
  // The second line is joined first; then the vertex at 10,0 is made the current one and moved to
  // 12,1.
  EXPECT_EQ(run("CKvPeditCmd", L"5,0\nY\nJ 10,5\n\nE N M 12,1 X\n\n"), "poly 0,0 12,1 10,10") << utf8(shown);
}
