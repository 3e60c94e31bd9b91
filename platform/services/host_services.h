// Services of a host with windows: CLmSystem::instance().find<CLmWorkspace>(L"CLmWorkspace"). Null for a host without
// them.
#pragma once
#include <optional>

#include "services/system.h"

// Shows and hides the parts around the drawing area by name, such as "_Ribbon".
struct CLmWorkspace : CLmUnknown {
  virtual std::optional<bool> isShown(const OdString& part) const = 0;  // nothing if there is no such part
  virtual void show(const OdString& part, bool on) = 0;
};

struct CLmSecurity : CLmUnknown {
  virtual void showOptions() = 0;
};

struct CLmOptions : CLmUnknown {
  virtual void showOptions(int page) = 0;
};
