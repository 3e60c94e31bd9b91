// Something that lives from the start of the module to its stop: the constructor installs it, the destructor takes all
// of it away again.
//
//   class MirrorDrawing final : public ModulePart { … };
//   ANNOUNCE_PART(MirrorDrawing);  // application.cpp knows the names and their order
#pragma once
#include "app/announce.h"

class ModulePart {
 public:
  ModulePart() = default;
  virtual ~ModulePart() = default;
  ModulePart(const ModulePart&) = delete;
};

#define ANNOUNCE_PART(Class) ANNOUNCE_CLASS(Class, ModulePart)
