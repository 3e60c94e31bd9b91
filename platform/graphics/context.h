// What names mean while something is drawn: layers, linetypes, and the settings of the drawing. Without a drawing
// everything is continuous and white.
#pragma once
#include <memory>
#include <optional>

#include "core/color.h"
#include "database/id.h"
#include "geometry/point.h"

class OdDbDatabase;
class OdGiDrawable;
class OdRxObject;
struct LinePattern;

struct LayerLook {
  OdCmEntityColor color = OdCmEntityColor::fromIndex(7);
  OdCmTransparency transparency = OdCmTransparency::fromPercent(0);
  OdDbObjectId lineType, plotStyle;
  OdDb::LineWeight lineWeight = OdDb::kLnWtByLwDefault;
  bool isOff = false, isFrozen = false, isLocked = false;
  bool isZero = true;  // layer "0": what lies on it in a block lies on the layer of the block reference
};

class OdGiContext {
 public:
  virtual ~OdGiContext() = default;
  virtual OdDbDatabase* database() const { return nullptr; }
  virtual const LayerLook& layer(OdDbObjectId id) const;
  virtual const LinePattern* linePattern(OdDbObjectId /*lineType*/) const { return nullptr; }  // null: continuous
  // Of an object's material, or its layer's; none: the object keeps its own.
  virtual std::optional<OdCmEntityColor> materialColor(OdDbObjectId /*material*/, OdDbObjectId /*layer*/) const {
    return {};
  }
  virtual bool isLineTypeByLayer(OdDbObjectId id) const { return id.isNull(); }
  virtual bool isLineTypeByBlock(OdDbObjectId) const { return false; }
  // What is drawn in place of a drawable, null for nothing. Something made for that goes to `made`.
  virtual const OdGiDrawable* shown(const OdGiDrawable* drawable, std::unique_ptr<OdRxObject>& /*made*/) const {
    return drawable;
  }

  OdDbObjectId space;  // the model or the sheet whose objects are drawn
  double lineTypeScale = 1;
  OdDb::LineWeight defaultLineWeight = OdDb::kLnWt025;
  bool fillMode = true;         // polygons, wide lines, hatches
  bool quickText = false;       // texts as boxes
  int attributeMode = 1;        // attributes: 0 none, 1 the visible ones, 2 all
  bool lineWeights = false;     // lines as thick as they are plotted
  bool showsLayerZero = false;  // though it is off: for samples and blocks, which lie there for want of another
  bool isPlotted = false;       // onto a page: what only helps on the screen is left out
  bool isOnDark = false;        // the background: pages made for paper show in lighter colours
};
