// Saved views: made of what the screen shows or of a window, shown again, and the ten views that everybody has.
#pragma once
#include <optional>

#include "core/translation.h"
#include "core/wintypes.h"
#include "database/open.h"
#include "database/styles/view_records.h"

struct DisplayWindow {  // display coordinates
  OdGePoint2d center;
  double width = 0, height = 0;
  bool setCorners(const OdGePoint3d& first, const OdGePoint3d& other);  // UCS; false: it has no extent
};

Opened<OdDbViewTableRecord> openNamedView(const OdString& name, OdDb::OpenMode mode = OdDb::kForRead);
OdDbObjectIdArray namedViewIds();

// Corners with their faults told; RTCAN when the user gave up.
HostStatus askDisplayWindow(const Text& first, const Text& other, DisplayWindow& window);
HostStatus askViewBoundary(std::optional<DisplayWindow>& window);  // until Enter accepts one
// Replaces a view of that name. A window shows that part instead of all the screen.
HostStatus captureNamedView(const OdString& name, const std::optional<DisplayWindow>& window = {});
HostStatus restoreNamedView(const OdDbViewTableRecord& record);
void takeUcsOfView(const OdDbViewTableRecord& record);  // if it has one
// What it shows now, with its layers: a stored picture would go along with the drawing.
HBITMAP pictureOf(const OdDbViewTableRecord& record, int width, int height);

// Views of the model need a viewport to show in. On a sheet the user picks one.
HostStatus chooseModelSpaceViewport();

enum PresetView { kTop = 1, kBottom, kLeft, kRight, kFront, kBack, kSouthWest, kSouthEast, kNorthEast, kNorthWest };
void applyPresetView(int preset, bool ucsOnly = false);
extern int lastPresetView;

// The layers as the view keeps them: a state of its own.
void saveLayersWithView(OdDbViewTableRecord& record, int mask);
void forgetLayersOfView(OdDbViewTableRecord& record);
