// The protocol extension behind MATCHPROP: copies groups of properties between entities, which may be of different
// classes and in different drawings.
//
//   if (auto* match = query<OdDbMatchProperties>(target)) match->copyProperties(source, target, flags);
#pragma once
#include "core/rxobject.h"

class OdDbEntity;

class OdDbMatchProperties : public OdRxObject {
  ODRX_DECLARE(OdDbMatchProperties)
 public:
  enum Flags : uint32_t {
    kColor = 0x1,
    kLayer = 0x2,
    kLinetype = 0x4,
    kThickness = 0x8,
    kLinetypeScale = 0x10,
    kText = 0x20,
    kDimension = 0x40,
    kHatch = 0x80,
    kLineweight = 0x100,
    kPlotStyle = 0x200,
    kPolyline = 0x400,
    kViewport = 0x800,
    kTable = 0x1000,
    kMaterial = 0x2000,
    kShadow = 0x4000,
    kMLeader = 0x8000,
    kTransparency = 0x10000,
    kAll = 0x1FFFF
  };
  // Calls OdDbEntity::matchProperties, which each class overrides.
  virtual void copyProperties(const OdDbEntity* source, OdDbEntity* target, uint32_t flags) const;
};
