// Views and viewports of the current drawing, both of the Model tab and of sheets.
#pragma once
#include "core/resbuf.h"
#include "core/wintypes.h"
#include "database/open.h"

class OdDbViewTableRecord;
class OdDbViewport;
class OdDbViewportTableRecord;
class OdGsView;

// Parameters of the current view. They are stored only in the record of the active viewport.
struct ViewState {
  OdGePoint3d target;               // WCS
  OdGeVector3d direction{0, 0, 1};  // from the target toward the viewer, WCS
  OdGePoint2d center;               // DCS
  double height = 297, width = 396, twist = 0, lensLength = 50;
  bool perspective = false;
};
ViewState currentView();
HostStatus setCurrentView(const ViewState& view);
// Aspect ratio of the current viewport on the screen. The drawing may have been saved with another one.
double currentAspect();
OdGePoint2d wholeScreen();                    // in pixels; the Model tab may divide it into several viewports
void resizeScreen(int width, int height);     // called by the window when its size changes
OdGePoint2d screenSize();                     // size of the current viewport in pixels
CRect placeOnScreen(OdDbObjectId viewport);   // in pixels from the upper left corner; for viewports of the current tab
OdGsView currentGsView();                     // current view, for drawing and hit testing
OdGePoint2d shownAt(const OdGePoint3d& wcs);  // DCS; in perspective views, projected to the plane of the target
// The corners (WCS) of a window aligned with the screen, given two opposite ones.
OdGePoint3dArray screenWindow(const OdGePoint3d& corner, const OdGePoint3d& other);
OdGeVector3d directionToViewer(const OdGePoint3d& wcs);  // unit vector from the point toward the viewer, WCS
void kvedZoomObject(const OdDbObjectIdArray& ids);       // zooms to fit the objects

namespace lmutads {
Opened<OdDbViewport> openCurViewPort(OdDb::OpenMode mode);                        // on a sheet
Opened<OdDbViewportTableRecord> openCurViewPortTableRecord(OdDb::OpenMode mode);  // in the Model tab
}  // namespace lmutads
OdDbObjectId kvedGetCurViewportObjectId();  // active viewport of the sheet; null in the Model tab
OdDbObjectId kvedActiveViewportId();        // active viewport of the Model tab
OdDbObjectId kvedViewportIdFromNumber(int number);
bool isPaperSpaceViewport(OdDbObjectId id);  // the viewport that represents the sheet itself
HostStatus kvedSetCurrentVPort(int number);
OdResult kvedSetCurrentView(const OdDbViewTableRecord* view, OdDbViewport* viewport = nullptr);
HostStatus kvedVPLayer(OdDbObjectId viewport, const OdDbObjectIdArray& layers, bool thaw);
// On the current sheet, the viewport in which the user last worked in the model, or null.
OdDbObjectId lastActiveViewport();
HostStatus kvedMspace();
HostStatus kvedPspace();
OdDbObjectId kvdbGetBeditBlockTableRecord();  // the block being edited, or null
