// While it lives, a click where several objects lie takes the nearest that is wanted; another one where there is none.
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

// While it lives, a click anywhere in a picture takes it, where no line is nearer. Else only its edges count: what is
// drawn over a scan is selected with frames that begin in it.
class PicturesPickedWithin {
 public:
  explicit PicturesPickedWithin(bool on);
  PicturesPickedWithin(const PicturesPickedWithin&) = delete;
  ~PicturesPickedWithin();

 private:
  const bool outer_;
};
