#pragma once
#include <functional>

#include "app/command.h"
#include "core/translation.h"
#include "viewport/printable_area.h"

class OdDbViewport;
class OdDbViewportTableRecord;

// The command and what makes viewports stand in mview.cpp, rows and columns of them in mview_arrangements.cpp, what
// changes viewports that are there in mview_properties.cpp.
class CKvMviewCmd final : public RxCommand {
  int execute() override;
  HostStatus ask();
  HostStatus runOption(const OdString& option);

  // New viewports show what the last one of the sheet shows, else what the Model tab does.
  static HostStatus create(const SheetArea& area, OdDbObjectId outline = {},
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
  static HostStatus mviewResetLayerOverrides();  // RTREJ: rather not

  bool presetNotFound_ = false;  // then the built-in ones are listed too
};

SheetArea areaBetween(const OdGePoint3d& corner, const OdGePoint3d& other);  // UCS
