#pragma once
#include "database/id.h"

class OdDbObject;

// Setting the text of an object removes its fields. While this exists they stay: for texts that are only converted,
// such as those that a file stores in several parts.
class FieldGuard {
 public:
  explicit FieldGuard(OdDbObject& object);
  ~FieldGuard();
  FieldGuard(const FieldGuard&) = delete;

 private:
  OdDbObject& object_;
  const OdDbObjectId dictionary_;
};
