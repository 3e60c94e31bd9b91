// Which objects lie under a pick box, in a window or across a fence. All points are in the UCS.
#pragma once
#include "editor/selection_mode.h"
#include "editor/selection_set.h"

class OdDbEntity;

enum PickWhat { kNearestObject = 0, kEverythingInBox = 1, kInnermostParts = 2, kFacesAndEdges = 4, kFacesOfWires = 8 };

// The nearest first, then the later drawn. The pick box has PICKBOX pixels.
OdArray<SelectedObject> objectsAt(const OdGePoint3d& point, int what = kNearestObject);
// Selection cycling: asks which of several that lie under a click is meant; -1: none. Null while nobody can be asked.
extern int (*chooseObject)(const OdArray<SelectedObject>& objects);
// Without the question: the next one counts as the nearest there, until another place is looked at. False: there is no
// other.
bool turnToNextObject(const OdGePoint3d& point);
bool isObjectTurnedTo(const OdGePoint3d& point);
// Two corners for windows, the vertices for fences and polygons.
SelectionSet objectsBy(SelectBy method, const OdArray<OdGePoint3d>& points);

// Whether the mouse finds anything there: in a viewport only what its frame leaves. Typed points reach everything.
bool isInReach(const OdGePoint3d& wcs);

// What could be hit within so many pixels around a point in the WCS.
OdArray<SelectedObject> objectsNear(const OdGePoint3d& wcs, double pixels);  // with the innermost parts

// On a sheet, the same through each viewport that shows something there.
struct ViewportObjects {
  OdDbObjectId viewport;
  OdGeMatrix3d toSheet;
  OdArray<SelectedObject> objects;
};
OdArray<ViewportObjects> objectsNearInViewports(const OdGePoint3d& wcs, double pixels);

// On a sheet: what one of its viewports shows at a point of the sheet. Null when there is nothing.
OdDbObjectId viewportAt(const OdGePoint3d& point, SelectedObject& shown);

// Where an object meets a line between two points of the screen; all in the WCS.
void addCrossings(const OdDbEntity& entity, const OdGePoint3d& from, const OdGePoint3d& to,
                  OdArray<OdGePoint3d>& points);

// A point on an object that was named instead of picked.
OdGePoint3d pointOn(OdDbObjectId id);
