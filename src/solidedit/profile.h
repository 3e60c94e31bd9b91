// Profiles and paths for EXTRUDE, REVOLVE, SWEEP and LOFT.
#pragma once
#include <functional>

#include "app/remembered.h"
#include "database/id.h"
#include "editor/input.h"
#include "geometry/plane.h"
#include "solids/solid3d.h"
#include "solids/surface_construction.h"

struct BodyProfile {
  OdDbObjectId source;    // null for a face that was picked on a solid
  BodyShape shape;        // a face, or a wire if the curve is open
  bool isClosed = false;  // true for a face, which makes a solid
  OdGePlane plane;        // has the normal of the object; for a line, the plane contains it
  OdGeVector3d line;      // direction of a straight line, otherwise zero
  bool isFlat = true;     // false for a non-planar spline or helix; its plane is parallel to the UCS
};
// False if the entity can't be a profile because it is self-intersecting, non-planar or unbounded.
bool profileOf(const OdDbEntity& entity, BodyProfile& profile, bool takesSpaceCurves = false);
std::vector<BodyCurve> pathAlong(const OdDbEntity& entity);                               // empty if it can't be a path
std::unique_ptr<OdDbEntity> edgeNear(const BodyEntity& body, const OdGePoint3d& picked);  // in the current view
bool areInOnePlane(const std::vector<BodyProfile>& profiles);
OdDbObjectIdArray sourcesOf(const std::vector<BodyProfile>& profiles);  // without picked faces

struct ProfileRefusals {
  OdString removed;                     // how many
  OdString wrongType, notFlat, noArea;  // why one is refused
  bool countsSingleBlock = true;        // false: a block reference selected alone gets only the reason
  bool takesSpaceCurves = false;        // non-planar splines and helices aren't refused
};
// Asks for objects, or uses the current selection, until there is at least one profile.
HostStatus selectProfiles(const OdString& prompt, const ProfileRefusals& refusals, std::vector<BodyProfile>& profiles);

struct MadeBodies {
  OdDbObjectIdArray made, sources;
};
// Creates a body from each profile and adds it to the current space. Reports how many failed, that is, for how many
// shapeOf() returned null.
MadeBodies makeBodies(const std::vector<BodyProfile>& profiles,
                      const std::function<BodyShape(const BodyProfile&)>& shapeOf, const OdString& failedOne,
                      const OdString& failedSome);

// Stores the construction parameters with surfaces.
void storeConstructions(const MadeBodies& bodies, const std::vector<BodyProfile>& profiles,
                        const std::function<SurfaceConstruction(const BodyProfile&)>& constructionOf);

// DELOBJ decides, or the user where it is negative and `asks`. RTCAN: the user gave the whole command up; what it made
// is gone again.
HostStatus deleteSourcesIfWanted(const OdDbObjectIdArray& sources, const OdDbObjectIdArray& paths,
                                 const OdDbObjectIdArray& made, const Remembered<bool>& lastAnswer, bool asks);

void eraseAll(const OdDbObjectIdArray& ids);  // skips objects that can't be changed

HostStatus askExtrusionTaper(double& angle);  // offers the last angle as default
OdString angleText(double angle);             // in input format, with its sign
