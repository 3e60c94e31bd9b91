// A component that exists as long as the module is loaded. The constructor installs everything it needs, the destructor
// removes it.
//
//   class MirrorDrawing final : public ModulePart { … };
//   REGISTER_PART(MirrorDrawing);  // application.cpp lists the parts in order of creation
#pragma once
#include "app/registration.h"

class ModulePart {
 public:
  ModulePart() = default;
  virtual ~ModulePart() = default;
  ModulePart(const ModulePart&) = delete;
};

#define REGISTER_PART(Class) REGISTER_CLASS(Class, ModulePart)
