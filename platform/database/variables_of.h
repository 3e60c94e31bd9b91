// RAII guard: system variables have the values of this drawing, even if another one is current. Needed when fields in
// its texts are evaluated.
#pragma once
#include "database/database.h"

class VariablesOf {
 public:
  explicit VariablesOf(OdDbDatabase& drawing) : before_(workingDatabase()) { set(&drawing); }
  ~VariablesOf() { set(before_); }
  VariablesOf(const VariablesOf&) = delete;

 private:
  static void set(OdDbDatabase* drawing) {
    if (workingDatabase() != drawing) setWorkingDatabase(drawing);
  }
  OdDbDatabase* const before_;
};
