// Hit testing: finds entities whose graphics are in a region of the screen, such as a pick box or selection window.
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
  int marker = 0;          // of the part that was hit; see OdDbEntity::getSubentPathsAtGsMarker
  OdDbObjectIdArray path;  // from the entity to the innermost nested object
  OdGeMatrix3d toWorld;    // from the coordinates of the innermost object
  OdGePoint3d point;       // in world coordinates, nearest to the centre of the region
  double distance = 0;     // from that centre on the screen, in drawing units
  double depth = 0;        // larger is nearer to the viewer
  double slack = 0;        // for the edge of a filled area: lines up to this much farther away may be the same edge
};

// crossing: any part of the entity must touch the region; `hit` describes the part nearest to its centre. Otherwise the
// whole entity must be inside.
bool hit(const OdDbEntity* entity, const OdGsView& view, const ViewPrism& region, bool crossing, Hit& hit);
// Whether any part is in the region.
bool isSeenIn(const OdDbEntity& entity, const OdGsView& view, const ViewPrism& region);
// Calls `found` for each entity that hit() accepts, in the order of `ids`.
void eachHit(const OdDbObjectIdArray& ids, const OdGsView& view, const ViewPrism& region, bool crossing,
             const std::function<void(OdDbObjectId, Hit&&)>& found);
// Like eachHit() for all entities in a block, from back to front. Entities whose bounding box is well inside aren't
// examined in detail. Ignores everything outside `frame`, if given. Images are only hit at their edges.
void eachHitIn(OdDbObjectId block, const OdGsView& view, const ViewPrism& region, bool crossing,
               const std::function<void(OdDbObjectId, Hit&&)>& found, const OdGiClipBoundary* frame = nullptr);
// Calls `found` for each entity that is visible in a pick box, excluding what shaded faces hide. Images are hit at
// their edges, with picturesWithin anywhere.
void eachPicked(const OdDbObjectIdArray& ids, const OdGsView& view, const ViewPrism& box,
                const std::function<void(OdDbObjectId, Hit&&)>& found, bool picturesWithin = false);
// The entity under the cursor: the nearest one, and among equal ones the one in front or drawn last. Null if there is
// none.
OdDbObjectId entityAt(OdDbObjectId block, const OdGsView& view, const ViewPrism& region, Hit& hit,
                      const std::function<bool(OdDbObjectId)>& isWanted = {}, bool picturesWithin = false);
