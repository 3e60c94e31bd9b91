// Resolves layers, linetypes and materials while something is drawn, and holds the drawing's display settings. This
// base class works without a drawing: all lines are continuous and white.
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
  bool isZero = true;  // layer "0": objects on it within a block take the layer of the block reference
};

class OdGiContext {
 public:
  virtual ~OdGiContext() = default;
  virtual OdDbDatabase* database() const { return nullptr; }
  virtual const LayerLook& layer(OdDbObjectId id) const;
  virtual const LinePattern* linePattern(OdDbObjectId /*lineType*/) const { return nullptr; }  // null: continuous
  // Colour of the object's material, or of its layer's material; nullopt if there is none.
  virtual std::optional<OdCmEntityColor> materialColor(OdDbObjectId /*material*/, OdDbObjectId /*layer*/) const {
    return {};
  }
  virtual bool isLineTypeByLayer(OdDbObjectId id) const { return id.isNull(); }
  virtual bool isLineTypeByBlock(OdDbObjectId) const { return false; }
  // Lets the context replace a drawable by another one, or hide it by returning null. Ownership of a newly created
  // replacement goes to `made`.
  virtual const OdGiDrawable* shown(const OdGiDrawable* drawable, std::unique_ptr<OdRxObject>& /*made*/) const {
    return drawable;
  }

  OdDbObjectId space;  // model space or the layout that is being drawn
  double lineTypeScale = 1;
  OdDb::LineWeight defaultLineWeight = OdDb::kLnWt025;
  bool fillMode = true;    // fills polygons, wide lines and hatches
  bool quickText = false;  // draws boxes instead of text
  int attributeMode = 1;   // ATTMODE: 0 none, 1 visible ones, 2 all
  bool lineWeights = false;
  bool showsLayerZero = false;  // even if it is off; for samples and blocks
  bool isPlotted = false;       // omits what is only drawn on the screen
  bool isOnDark = false;        // dark background: pages made for paper use lighter colours
};
