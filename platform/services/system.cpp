#include "services/system.h"

CLmSystem& CLmSystem::instance() {
  static CLmSystem& system = *new CLmSystem;  // outlives every module
  return system;
}
