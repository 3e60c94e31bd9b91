// What EXTRUDE, REVOLVE and their like make bodies from.
#pragma once
#include <functional>

#include "app/remembered.h"
#include "database/id.h"
#include "editor/input.h"
#include "geometry/plane.h"
#include "solids/solid3d.h"
#include "solids/surface_making.h"

struct BodyProfile {
  OdDbObjectId source;    // null for a face picked on a solid
  BodyShape shape;        // a face, or a wire of an open curve
  bool isClosed = false;  // a face: it gives a solid
  OdGePlane plane;        // its normal is that of the object; of a line, across it
  OdGeVector3d line;      // the direction of a straight one
};
// False for what is no profile: one that crosses itself, isn't flat, has no end.
bool profileOf(const OdDbEntity& entity, BodyProfile& profile);
std::vector<BodyCurve> pathAlong(const OdDbEntity& entity);                               // empty: it can't be one
std::unique_ptr<OdDbEntity> edgeNear(const BodyEntity& body, const OdGePoint3d& picked);  // as the viewer sees it
bool areInOnePlane(const std::vector<BodyProfile>& profiles);
OdDbObjectIdArray sourcesOf(const std::vector<BodyProfile>& profiles);  // without faces

struct ProfileRefusals {
  OdString removed;                     // how many
  OdString wrongType, notFlat, noArea;  // why one is refused
};
// Asks for objects, or takes the selected ones, until some are profiles.
HostStatus selectProfiles(const OdString& prompt, const ProfileRefusals& refusals, std::vector<BodyProfile>& profiles);

struct MadeBodies {
  OdDbObjectIdArray made, sources;
};
// One body from each profile, into the current space. No shape: it failed, and the user is told how many did.
MadeBodies makeBodies(const std::vector<BodyProfile>& profiles,
                      const std::function<BodyShape(const BodyProfile&)>& shapeOf, const OdString& failedOne,
                      const OdString& failedSome);

// Surfaces remember how they were made.
void rememberMaking(const MadeBodies& bodies, const std::vector<BodyProfile>& profiles,
                    const std::function<SurfaceMaking(const BodyProfile&)>& makingOf);

// DELOBJ decides, or the user. RTCAN: the user gave the whole command up; what it made is gone again.
HostStatus settleSources(const OdDbObjectIdArray& sources, const OdDbObjectIdArray& paths,
                         const OdDbObjectIdArray& made, const Remembered<bool>& lastAnswer, bool mayAsk = true);

void eraseAll(const OdDbObjectIdArray& ids);  // where they can be changed

HostStatus askExtrusionTaper(double& angle);  // offers the last one
OdString turnText(double angle);              // as it is typed: with its sign
