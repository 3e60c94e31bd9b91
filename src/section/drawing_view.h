// Data that SOLVIEW stores for SOLDRAW. Each view has a viewport and layers named after it ("Front-VIS" …). Marker
// references of an empty block connect them by extended data. The viewport also stores a copy of this data, because the
// user can erase the markers with the model, and a list of the lines that SOLDRAW created.
#pragma once
#include <optional>

#include "core/translation.h"
#include "database/id.h"
#include "geometry/point.h"

class OdDbViewport;

constexpr Text cantBeSeen{0, L"\nCannot find the edges of these solids. The solids are damaged or there are too many."};
constexpr Text leftUndrawn{0, L"\nSolids ignored because their edges cannot be found: %d."};

constexpr wchar_t viewApplication[] = L"AME_SOLVIEW", viewBlock[] = L"AME_VW", viewportLayer[] = L"VPORTS";

struct DrawingView {
  OdString name;  // for example "Front"
  struct Section {
    OdGePoint3d points[3];  // on the cutting plane
    OdString pattern;
    double scale = 1, angle = 0;
  };
  std::optional<Section> section;
  OdDbObjectIdArray drawn;  // entities created by the last SOLDRAW
};
// Returns nullopt if the viewport wasn't created by SOLVIEW.
std::optional<DrawingView> drawingViewOf(OdDbObjectId viewport);
void keepRecord(OdDbObjectId viewport, const DrawingView& view);
OdDbObjectId layerOfView(const OdString& view, const wchar_t* suffix);  // null if it doesn't exist
// Returns the layers of a new view that other viewports have to freeze, and freezes them in new viewports. Skips layers
// that already contain objects.
OdDbObjectIdArray layersToHideElsewhere(const OdDbObjectIdArray& layers);

std::pair<OdGeVector3d, OdGeVector3d> screenAxes(const OdDbViewport& viewport);  // right and up on the screen, in WCS
