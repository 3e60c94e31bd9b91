// Annotative objects look different at each of their annotation scales. Their own data are what they look like at one
// of them; the annotation keeps the other looks. These go along with whatever changes the object: only who means the
// look at hand alone says so.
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
  // are hidden. What keeps upright on the sheet is turned against the viewport.
  virtual std::unique_ptr<OdDbEntity> lookAt(const OdDbEntity& entity, OdDbObjectId scale, double viewTwist,
                                             bool& isHidden) const = 0;
  // The box of the other looks.
  virtual void addExtents(const OdDbEntity& entity, OdGeExtents3d& box) const = 0;
  // Does to the other looks what is about to be done to the object; false: it can't be. What comes back is called when
  // that is done; null: nothing to do.
  virtual std::function<void()> changeAlong(const OdDbEntity& entity,
                                            const std::function<bool(OdDbEntity&)>& change) const = 0;
  // By the time that the last write of an object ends its other looks have changed as much as it has. Here they do so
  // at once, or stay as they are.
  virtual void goAlong(const OdDbEntity& entity) const = 0;
  virtual void stay(const OdDbEntity& entity) const = 0;
};
// What objects do to themselves while one of these lives concerns their look at hand alone. One that stays open for
// longer is to be named.
class OnlyThisScale {
 public:
  explicit OnlyThisScale(const OdDbEntity* open = nullptr);
  ~OnlyThisScale();
  OnlyThisScale(const OnlyThisScale&) = delete;
  static bool isOn();

 private:
  const OdDbEntity* const open_;
  const bool before_;
};

// Set by the annotation; null until then.
extern const OtherScales* otherScales;

// For changes that differ from scale to scale, as when letters of another size stay in their place: does them to the
// object and to its look at each other scale.
bool changeAtAllScales(OdDbEntity& entity, const std::function<bool(OdDbEntity&)>& change);
