// What SOLVIEW leaves in a drawing for SOLDRAW: each view has a viewport, layers of its own ("Front-VIS" …), and
// references of an empty block whose extended data tell what belongs together. The viewport keeps a record of the same
// (who erases all that the model holds erases the references, too) and of what SOLDRAW drew.
#pragma once
#include <optional>

#include "core/translation.h"
#include "database/id.h"
#include "geometry/point.h"

class OdDbViewport;

constexpr Text cantBeSeen{0, L"\nThe edges of these solids cannot be found: they are too many or unsound."};
constexpr Text leftUndrawn{0, L"\nSolids left out, since their edges cannot be found: %d."};

constexpr wchar_t viewApplication[] = L"AME_SOLVIEW", viewBlock[] = L"AME_VW", viewportLayer[] = L"VPORTS";

struct DrawingView {
  OdString name;  // "Front"
  struct Section {
    OdGePoint3d points[3];  // of the cutting plane
    OdString pattern;
    double scale = 1, angle = 0;
  };
  std::optional<Section> section;
  OdDbObjectIdArray drawn;  // by SOLDRAW, the last time
};
// Nothing for a viewport that SOLVIEW didn't make.
std::optional<DrawingView> drawingViewOf(OdDbObjectId viewport);
void keepRecord(OdDbObjectId viewport, const DrawingView& view);
OdDbObjectId layerOfView(const OdString& view, const wchar_t* suffix);  // null when it is missing
// Of the layers for what is drawn for one viewport, those that others shall not show, nor later ones. Where something
// lies on a layer already, it goes on showing wherever it did, and a line names the layer.
OdDbObjectIdArray layersToHideElsewhere(const OdDbObjectIdArray& layers);

std::pair<OdGeVector3d, OdGeVector3d> screenAxes(const OdDbViewport& viewport);  // right and up, WCS
