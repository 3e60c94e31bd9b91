// Coordinate systems: UCS (what users type), WCS (entities), ECS (flat entities, by their normal), DCS (the view:
// Z toward the viewer, the origin at the target).
#pragma once
#include "core/resbuf.h"
#include "database/id.h"
#include "geometry/matrix.h"

class OdDbDatabase;
class OdDbEntity;

OdGePoint3d kvdbUcs2Wcs(const OdGePoint3d& p);
OdGeVector3d kvdbUcs2Wcs(const OdGeVector3d& v);
OdGePoint3d kvdbWcs2Ucs(const OdGePoint3d& p);
OdGeVector3d kvdbWcs2Ucs(const OdGeVector3d& v);
OdGePoint3d kvdbWcs2Ecs(const OdGePoint3d& p, const OdGeVector3d& normal);
OdGePoint3d kvdbEcs2Wcs(const OdGePoint3d& p, const OdGeVector3d& normal);
OdGePoint3d kvdbUcs2Ecs(const OdGePoint3d& p, const OdGeVector3d& normal);
OdGePoint3d kvdbEcs2Ucs(const OdGePoint3d& p, const OdGeVector3d& normal);
OdGeVector3d kvdbWcs2Ecs(const OdGeVector3d& v, const OdGeVector3d& normal);
OdGeVector3d kvdbEcs2Wcs(const OdGeVector3d& v, const OdGeVector3d& normal);

// From and to: OdResBuf(RTSHORT, kWcs), an entity (RTENAME) or a normal (RT3DPOINT) for its ECS.
enum CoordinateSystem { kWcs = 0, kUcs = 1, kDcs = 2 };
HostStatus kvedTrans(const OdGePoint3d& p, const OdResBuf& from, const OdResBuf& to, bool isVector, OdGePoint3d& out);

// Unit vectors in WCS.
OdGeVector3d ucsXDir();
OdGeVector3d ucsYDir();
OdGeVector3d ucsNormalVector();
bool isUcsNormal(const OdGeVector3d& direction);  // or its opposite: what faces this way lies level in the UCS
bool isTiltedInUcs(const OdDbEntity& entity);     // never what lies in no plane, or in many as a line does

// UCS → WCS of the current viewport. Setting keeps the old one for "Previous" and updates UCSORG and the like.
OdGeMatrix3d kvedGetCurrentUCS();
HostStatus kvedSetCurrentUCS(const OdGeMatrix3d& ucs);
HostStatus kvedRestorePreviousUCS();
HostStatus kvedGetPreviesUCS(OdGeMatrix3d& ucs);  // RTERROR when there is none
OdGeMatrix3d kvdbUcsMatrix(const OdDbDatabase* database);

namespace lmutads {
OdGeMatrix3d getCurViewWcs2DcsMatrix();
OdGePoint3d kvdbWcs2Dcs(const OdGePoint3d& p);
OdGePoint3d kvdbUcs2Dcs(const OdGePoint3d& p);
OdGeVector3d getCurViewDirection();  // from the target toward the viewer, WCS, unit length
bool isWCSPntInScreen(const OdGePoint3d& wcs);
}  // namespace lmutads

// Pixels of the current view, from its upper left corner.
OdGePoint2d lmtfWorld2Screen(const OdGePoint3d& wcs);
OdGePoint3d lmtfScreen2World(const OdGePoint2d& pixel);
double pixelsPerUnit();                                                          // how large one drawing unit shows
bool kvedPixelIsClosed(const OdGePoint3d& a, const OdGePoint3d& b, int pixels);  // WCS; no further apart than that
