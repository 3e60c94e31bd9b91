// Conversion between coordinate systems: UCS (user input), WCS (entities), ECS (planar entities, defined by their
// normal), DCS (the display: Z toward the viewer, origin at the target).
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

// `from` and `to` are OdResBuf(RTSHORT, kWcs), an entity (RTENAME) or a normal (RT3DPOINT) for its ECS.
enum CoordinateSystem { kWcs = 0, kUcs = 1, kDcs = 2 };
HostStatus kvedTrans(const OdGePoint3d& p, const OdResBuf& from, const OdResBuf& to, bool isVector, OdGePoint3d& out);

// Unit vectors in WCS.
OdGeVector3d ucsXDir();
OdGeVector3d ucsYDir();
OdGeVector3d ucsNormalVector();
bool isUcsNormal(const OdGeVector3d& direction);  // parallel to the UCS Z axis, in either direction
bool isTiltedInUcs(const OdDbEntity& entity);     // false for objects without a unique plane, such as lines

// Matrix from UCS to WCS of the current viewport. Setting it stores the previous one for "UCS Previous" and updates
// UCSORG and related variables.
OdGeMatrix3d kvedGetCurrentUCS();
HostStatus kvedSetCurrentUCS(const OdGeMatrix3d& ucs);
HostStatus kvedRestorePreviousUCS();
HostStatus kvedGetPreviesUCS(OdGeMatrix3d& ucs);  // RTERROR if there is none
OdGeMatrix3d kvdbUcsMatrix(const OdDbDatabase* database);

namespace lmutads {
OdGeMatrix3d getCurViewWcs2DcsMatrix();
OdGePoint3d kvdbWcs2Dcs(const OdGePoint3d& p);
OdGePoint3d kvdbUcs2Dcs(const OdGePoint3d& p);
OdGeVector3d getCurViewDirection();  // unit vector from the target toward the viewer, WCS
bool isWCSPntInScreen(const OdGePoint3d& wcs);
}  // namespace lmutads

// Pixel coordinates of the current view; the origin is the upper left corner.
OdGePoint2d lmtfWorld2Screen(const OdGePoint3d& wcs);
OdGePoint3d lmtfScreen2World(const OdGePoint2d& pixel);
double pixelsPerUnit();  // size of a drawing unit on the screen
// Whether two points (WCS) are at most this many pixels apart.
bool kvedPixelIsClosed(const OdGePoint3d& a, const OdGePoint3d& b, int pixels);
