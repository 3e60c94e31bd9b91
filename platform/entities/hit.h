// Does an entity, as it is drawn, lie in a region of the screen?
#pragma once
#include <functional>

#include "database/id.h"
#include "geometry/matrix.h"
#include "geometry/point.h"
#include "graphics/view.h"

class OdDbEntity;
class OdGiDrawable;
struct OdGiClipBoundary;

struct Hit {
  int marker = 0;          // of the part that was met; see OdDbEntity::getSubentPathsAtGsMarker
  OdDbObjectIdArray path;  // from the entity down to the innermost object
  OdGeMatrix3d toWorld;    // from where the innermost object lies
  OdGePoint3d point;       // the nearest point to the middle of the region, in the world
  double distance = 0;     // of the two on the screen, drawing units
  double depth = 0;        // towards the viewer
  double slack = 0;        // of the edge of an area: a line as near as this may be the same
};

// Crossing: any part of it touches the region, the one nearest to its middle is told. Else all of it must lie inside.
bool hit(const OdDbEntity* entity, const OdGsView& view, const ViewPrism& region, bool crossing, Hit& hit);
bool isSeenIn(const OdDbEntity& entity, const OdGsView& view, const ViewPrism& region);  // any part of it touches
// The same for many entities of one drawing, in their order.
void eachHit(const OdDbObjectIdArray& ids, const OdGsView& view, const ViewPrism& region, bool crossing,
             const std::function<void(OdDbObjectId, Hit&&)>& found);
// The same for all in a block, back to front. What lies well inside isn't looked at closely. Beyond the frame, where
// there is one, nothing can be met. Pictures are met at their edges alone.
void eachHitIn(OdDbObjectId block, const OdGsView& view, const ViewPrism& region, bool crossing,
               const std::function<void(OdDbObjectId, Hit&&)>& found, const OdGiClipBoundary* frame = nullptr);
// What can be seen in a pick box: where faces hide what lies behind them, that isn't there. Pictures are met at their
// edges, or anywhere within.
void eachPicked(const OdDbObjectIdArray& ids, const OdGsView& view, const ViewPrism& box,
                const std::function<void(OdDbObjectId, Hit&&)>& found, bool picturesWithin = false);
// The entity under the cursor: of several the nearest, of equals the one drawn last, where faces show the one in front.
// Null when there is none.
OdDbObjectId entityAt(OdDbObjectId block, const OdGsView& view, const ViewPrism& region, Hit& hit,
                      const std::function<bool(OdDbObjectId)>& isWanted = {}, bool picturesWithin = false);
