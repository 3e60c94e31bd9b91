/*
 * Checks that sharedValues offers a property only if all selected objects have it, whether or not
 * their values agree.
 */
#include "properties/selected_objects.h"

#include <algorithm>

#include "editor/current_space.h"
#include "entities/spline.h"
#include "objects/object_property.h"
#include "tests/editor/command_line.h"

class SharedValues : public CommandLine {};

// The first two differ before the last one is looked at.
TEST_F(SharedValues, AreThoseThatAllHave) {
  const OdGePoint3dArray points{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}};
  OdDbObjectIdArray ids;
  for (const OdGeVector3d& start : {OdGeVector3d::kXAxis, OdGeVector3d::kYAxis, OdGeVector3d::kXAxis}) {
    auto spline = std::make_unique<OdDbSpline>(points, start, OdGeVector3d::kYAxis, 3, 0);
    // Without fit data the third spline has no start tangent. Its start equals that of the first,
    // so only the missing property sets it apart.
    if (ids.length() == 2) spline->purgeFitData();
    ids.append(lmutads::postToDb(std::move(spline)));
  }
  const auto shows = [](const OdDbObjectIdArray& of, const OdString& name) {
    return std::ranges::any_of(sharedValues(of), [&](const SharedValue& one) {
      const ObjectProperty* own = one.property.line().own;
      return own && own->name() == name;
    });
  };
  EXPECT_TRUE(shows({ids[0], ids[1]}, L"StartTangent"));
  // A difference already found between the first two must not end the search early.
  EXPECT_FALSE(shows(ids, L"StartTangent"));
  EXPECT_TRUE(shows(ids, L"Degree"));
}
