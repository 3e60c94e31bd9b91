// Interface to annotation scales. An annotative object has a representation (position, size etc.) for each of its
// scales. Its own data are those of the current scale; the annotation module stores the others and keeps them in step
// with every change of the object. Use OnlyThisScale for changes that apply to the current scale only.
#pragma once
#include <functional>
#include <memory>

#include "database/id.h"
#include "geometry/point.h"

class OdDbEntity;
class OdGeMatrix3d;

class ScaleRepresentations {
 public:
  virtual ~ScaleRepresentations() = default;
  // The representation to draw at this scale: null for the object itself. Objects that don't support the scale are
  // drawn unchanged or are hidden. viewTwist rotates text that must stay upright on the layout.
  virtual std::unique_ptr<OdDbEntity> representationAt(const OdDbEntity& entity, OdDbObjectId scale, double viewTwist,
                                                       bool& isHidden) const = 0;
  // Adds the bounding boxes of the other representations.
  virtual void addExtents(const OdDbEntity& entity, OdGeExtents3d& box) const = 0;
  // Tries `change` on the other representations before it is applied to the object itself. Returns a function to call
  // after that, or null if there is nothing to do. `change` returns false if it isn't possible.
  virtual std::function<void()> prepareChange(const OdDbEntity& entity,
                                              const std::function<bool(OdDbEntity&)>& change) const = 0;
  // Other representations are normally updated when the object is closed after writing. updateNow() updates them at
  // once; ignoreChanges() leaves them as they are and ignores the changes made so far.
  virtual void updateNow(const OdDbEntity& entity) const = 0;
  virtual void ignoreChanges(const OdDbEntity& entity) const = 0;
};
// RAII guard: changes that objects make to themselves during its lifetime apply to the current scale only. Pass the
// object if it stays open for writing longer than the guard exists.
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

// Set by the annotation module; null until then.
extern const ScaleRepresentations* scaleRepresentations;

// For changes whose effect depends on the scale, such as a new text height with a fixed centre: applies `change` to the
// object and to its representation at each other scale.
bool changeAtAllScales(OdDbEntity& entity, const std::function<bool(OdDbEntity&)>& change);
