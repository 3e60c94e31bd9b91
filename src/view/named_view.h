// Saves and restores named views, from the current screen or a window, and shows the ten preset views.
#pragma once
#include <optional>

#include "core/translation.h"
#include "core/wintypes.h"
#include "database/open.h"
#include "database/styles/view_records.h"

struct DisplayWindow {  // a rectangle in display coordinates
  OdGePoint2d center;
  double width = 0, height = 0;
  bool setCorners(const OdGePoint3d& first, const OdGePoint3d& other);  // UCS; false if it is empty
};

Opened<OdDbViewTableRecord> openNamedView(const OdString& name, OdDb::OpenMode mode = OdDb::kForRead);
OdDbObjectIdArray namedViewIds();

// Asks for two corners and reports errors; RTCAN if the user cancels.
HostStatus askDisplayWindow(const Text& first, const Text& other, DisplayWindow& window);
HostStatus askViewBoundary(std::optional<DisplayWindow>& window);  // repeats until the user accepts with Enter
// Replaces an existing view of that name. `window` limits the view to a part of the screen.
HostStatus captureNamedView(const OdString& name, const std::optional<DisplayWindow>& window = {});
HostStatus restoreNamedView(const OdDbViewTableRecord& record);
void takeUcsOfView(const OdDbViewTableRecord& record);  // if the view has one
// Renders the current content of the view with its layer states. A stored thumbnail would be part of the drawing file.
HBITMAP pictureOf(const OdDbViewTableRecord& record, int width, int height);

// Activates a viewport for views of the model. On a sheet, the user selects one.
HostStatus chooseModelSpaceViewport(bool restoresView = true);

enum PresetView { kTop = 1, kBottom, kLeft, kRight, kFront, kBack, kSouthWest, kSouthEast, kNorthEast, kNorthWest };
void applyPresetView(int preset, bool ucsOnly = false);
extern int lastPresetView;

// Stores the layer states with the view, as a layer state of its own.
void saveLayersWithView(OdDbViewTableRecord& record, int mask);
void forgetLayersOfView(OdDbViewTableRecord& record);
