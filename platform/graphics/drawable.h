// Base class of everything that can be drawn. An entity only implements subWorldDraw; display, picking, extents,
// previews, highlighting and flattening are all derived from it.
#pragma once
#include <cstdint>

#include "core/rxobject.h"

class OdGiDrawableTraits;
class OdGiViewportDraw;
class OdGiWorldDraw;

class OdGiDrawable : public OdRxObject {
  ODRX_DECLARE(OdGiDrawable)
 public:
  enum AttributeFlags : uint32_t { kDrawableNone = 0, kDrawableIsAnEntity = 1 };

  uint32_t setAttributes(OdGiDrawableTraits* traits) const { return subSetAttributes(traits); }
  bool worldDraw(OdGiWorldDraw* draw) const { return subWorldDraw(draw); }
  void viewportDraw(OdGiViewportDraw* draw) const { subViewportDraw(draw); }

 protected:
  virtual uint32_t subSetAttributes(OdGiDrawableTraits*) const { return kDrawableNone; }
  virtual bool subWorldDraw(OdGiWorldDraw*) const { return true; }  // false: subViewportDraw() is called for each view
  virtual void subViewportDraw(OdGiViewportDraw*) const {}
};
