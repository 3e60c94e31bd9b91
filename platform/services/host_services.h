// What a host with windows of its own offers: CLmSystem::instance().find<CLmWorkspace>(L"CLmWorkspace"). Null where it
// has no such thing.
#pragma once
#include <optional>

#include "services/system.h"

// The parts around the drawing area, by name: "_Ribbon".
struct CLmWorkspace : CLmUnknown {
  virtual std::optional<bool> isShown(const OdString& part) const = 0;  // nothing: there is no such part
  virtual void show(const OdString& part, bool on) = 0;
};

struct CLmSecurity : CLmUnknown {
  virtual void showOptions() = 0;
};

struct CLmOptions : CLmUnknown {
  virtual void showOptions(int page) = 0;
};
