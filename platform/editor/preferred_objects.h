// RAII guards that change which objects a click selects.
//
// PreferredObjects: if several objects are under the cursor, a click selects the nearest one that passes the test, or
// any object if none does.
#pragma once
#include <functional>

#include "core/rxobject.h"
#include "database/id.h"

class PreferredObjects {
 public:
  using Test = std::function<bool(OdDbObjectId)>;
  explicit PreferredObjects(Test isWanted);
  explicit PreferredObjects(const OdRxClass* type);
  PreferredObjects(const PreferredObjects&) = delete;
  ~PreferredObjects();

 private:
  const Test isWanted_;
  const Test* const outer_;
};

// A click anywhere inside an image selects it, unless a line is nearer. Otherwise images are selected only at their
// edges, so that a selection window can start inside a scanned plan.
class PicturesPickedWithin {
 public:
  explicit PicturesPickedWithin(bool on);
  PicturesPickedWithin(const PicturesPickedWithin&) = delete;
  ~PicturesPickedWithin();

 private:
  const bool outer_;
};
