// Who names a file: a drawing, a list, a palette. Others may put something else under its name while it is open, and
// what was copied from it lives on.
#pragma once
#include <string>

#include "core/text.h"

struct Work {
  Work() = default;
  Work(const OdString& path, std::string contents = {}) : path(path), contents(std::move(contents)) {}
  Work(const wchar_t* path) : path(path) {}
  auto operator<=>(const Work&) const = default;

  OdString path;
  std::string contents;  // the sum of what was read from there or written; empty: of what lies there now
};
