// Annotative objects look different at each of their annotation scales. Their own data are what they look like at one
// of them; the annotation keeps the other looks.
#pragma once
#include <functional>
#include <memory>

#include "database/id.h"
#include "geometry/point.h"

class OdDbEntity;
class OdGeMatrix3d;

class OtherScales {
 public:
  virtual ~OtherScales() = default;
  // What to draw where the scale counts: null for the object as it is. Objects that lack the scale stay as they are, or
  // are hidden.
  virtual std::unique_ptr<OdDbEntity> lookAt(const OdDbEntity& entity, OdDbObjectId scale, bool& isHidden) const = 0;
  // The box of the other looks.
  virtual void addExtents(const OdDbEntity& entity, OdGeExtents3d& box) const = 0;
  // Does to the other looks what is about to be done to the object; false: it can't be. What comes back is called when
  // that is done; null: nothing to do.
  virtual std::function<void()> changeAlong(const OdDbEntity& entity,
                                            const std::function<bool(OdDbEntity&)>& change) const = 0;
};
// Set by the annotation; null until then.
extern const OtherScales* otherScales;
