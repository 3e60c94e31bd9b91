// Hit testing: finds the objects under the pick box, in a window or crossing a fence. Points are in UCS unless noted
// otherwise.
#pragma once
#include <functional>

#include "editor/selection_mode.h"
#include "editor/selection_set.h"

class OdDbCurve;
class OdDbEntity;

enum PickWhat {
  kNearestObject = 0,
  kEverythingInBox = 1,
  kInnermostParts = 2,
  kFacesAndEdges = 4,
  kFacesOfWires = 8,
  kAnyEdges = 16  // with kFacesAndEdges: also of regions and meshes, which draw them without markers
};

// Objects within the pick box (PICKBOX pixels), sorted by distance; at equal distance, the topmost first.
OdArray<SelectedObject> objectsAt(const OdGePoint3d& point, int what = kNearestObject);
// Selection cycling: lets the user choose one of several objects under a click; returns its index or -1. Null if there
// is no user interface.
extern int (*chooseObject)(const OdArray<SelectedObject>& objects);
// Selection cycling without a dialog: the next object at this point becomes the first result there, until another point
// is tested. Returns false if there is only one.
bool chooseNextObject(const OdGePoint3d& point);
bool isNextObjectChosen(const OdGePoint3d& point);
// `points` are two corners for windows, or the vertices of fences and polygons.
SelectionSet objectsBy(SelectBy method, const OdArray<OdGePoint3d>& points);

// Whether the mouse can select anything there: not outside the frame of the current viewport. Typed points aren't
// restricted.
bool isInActiveViewport(const OdGePoint3d& wcs);

// Objects within a distance in pixels around a point (WCS).
OdArray<SelectedObject> objectsNear(const OdGePoint3d& wcs, double pixels);  // includes the paths of nested objects

// On a sheet: the same for each viewport that shows something at this point.
struct ViewportObjects {
  OdDbObjectId viewport;
  OdGeMatrix3d toLayout;
  OdArray<SelectedObject> objects;
};
OdArray<ViewportObjects> objectsNearInViewports(const OdGePoint3d& wcs, double pixels);

// The viewport of the sheet that contains this point (WCS), or null.
OdDbObjectId viewportAround(const OdGePoint3d& wcs);
// The viewport of the sheet that shows an object at this point, or null.
OdDbObjectId viewportAt(const OdGePoint3d& point, SelectedObject& shown);

// Adds the points where an object crosses a line as seen on the screen; all in WCS.
void addCrossings(const OdDbEntity& entity, const OdGePoint3d& from, const OdGePoint3d& to,
                  OdArray<OdGePoint3d>& points);

// The nearest edge within the pick box, regardless of markers. Null if there is none.
std::unique_ptr<OdDbCurve> edgeBeside(const OdDbEntity& entity, const OdGePoint3d& point, const OdGeVector3d& direction);

// A point on the object, for objects that were selected by name instead of picked.
OdGePoint3d pointOn(OdDbObjectId id);

// RAII guard: if several objects are under the cursor, a click selects the nearest one that passes the test, or any
// object if none does.
class PreferredObjects {
 public:
  using Test = std::function<bool(OdDbObjectId)>;
  explicit PreferredObjects(Test isWanted);
  explicit PreferredObjects(const OdRxClass* type);
  PreferredObjects(const PreferredObjects&) = delete;
  ~PreferredObjects();

 private:
  const Test isWanted_;
  const Test* const outer_;
};

// RAII guard: a click anywhere inside an image selects it, unless a line is nearer. Otherwise images are selected only
// at their edges, so that a selection window can start inside a scanned plan.
class PicturesPickedWithin {
 public:
  explicit PicturesPickedWithin(bool on);
  PicturesPickedWithin(const PicturesPickedWithin&) = delete;
  ~PicturesPickedWithin();

 private:
  const bool outer_;
};
