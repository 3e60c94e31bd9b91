// While it lives variables are those of this drawing, also when another one is current: texts of it may show them.
#pragma once
#include "database/database.h"

// The file that they name while a copy of it is written for others, who get it from a folder that is gone by then.
extern OdString fileToName;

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
