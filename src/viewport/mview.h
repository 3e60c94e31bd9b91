#pragma once
#include <functional>

#include "app/command.h"
#include "core/translation.h"
#include "viewport/printable_area.h"

class OdDbViewport;
class OdDbViewportTableRecord;

// The command and the creation of viewports are in mview.cpp, arrangements of several viewports in
// mview_arrangements.cpp, and changes of existing viewports in mview_properties.cpp.
class CKvMviewCmd final : public RxCommand {
  int execute() override;
  HostStatus ask();
  HostStatus runOption(const OdString& option);

  // A new viewport shows the same view as the last one on the sheet; if there is none, that of the Model tab.
  static HostStatus create(const LayoutArea& area, OdDbObjectId outline = {},
                           const OdDbViewportTableRecord* view = nullptr);
  static HostStatus createByCorners(const OdGePoint3d& corner, const OdGePoint3d& other);
  static HostStatus mviewFromObject();
  static HostStatus mviewPolygonal();

  static HostStatus mviewFit();
  static HostStatus mviewCreateMultiple(int count);
  static HostStatus mviewRestoreConfig();

  using Change = std::function<void(OdDbViewport&)>;
  static HostStatus applyToSelectedViewports(const Change& change);
  static HostStatus onOrOff(const Text& prompt, const std::function<void(OdDbViewport&, bool)>& change);
  static HostStatus mviewShadeplot();
  static HostStatus mviewShadeplotVisualStyle();
  HostStatus mviewShadeplotRenderPreset();
  static HostStatus mviewResetLayerOverrides();  // RTREJ if the user declines

  bool presetNotFound_ = false;  // if so, also list the built-in ones
};

LayoutArea areaBetween(const OdGePoint3d& corner, const OdGePoint3d& other);  // UCS
