#include "services/system.h"

CLmSystem& CLmSystem::instance() {
  static CLmSystem& system = *new CLmSystem;  // never freed, since modules may outlive static objects
  return system;
}
