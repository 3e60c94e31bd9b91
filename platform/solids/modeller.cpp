#include "solids/modeller.h"

#include <dlfcn.h>

#include "core/path.h"
#include "core/result.h"
#include "core/translation.h"

Modeller& modeller() {
  static Modeller* const loaded = [] {
    void* library = dlopen((programFolder() + "/libmodeller.so").c_str(), RTLD_NOW | RTLD_LOCAL);
    auto* make = library ? reinterpret_cast<Modeller* (*)()>(dlsym(library, "modellerOfLibrary")) : nullptr;
    if (!make) kvutPrintf(Text{0, L"\nSolid modeling is not available: %s"}, dlerror());
    return make ? make() : nullptr;
  }();
  if (!loaded) throw OdError(eNotApplicable);
  return *loaded;
}
