// The exported entry points, and the module object through which the host program starts and stops the commands.
#include "core/module.h"

#include <dlfcn.h>

#include <utility>

#include "app/application.h"
#include "app/lisp_functions.h"
#include "core/path.h"

namespace {
class CommandModule;
CommandModule* module = nullptr;

class CommandModule final : public OdRxModule {
 public:
  explicit CommandModule(void* handle) : handle_(handle) {}
  void* sysData() const override { return handle_; }
  OdString moduleName() const override {
    Dl_info file;
    return dladdr(&module, &file) ? visiblePath(file.dli_fname) : OdString();
  }
  int initApp() override { return kvrxEntryPoint(kInitAppMsg, this); }
  int uninitApp() override { return kvrxEntryPoint(kUnloadAppMsg, this); }
  void deleteModule() override {
    module = nullptr;
    delete this;
  }

 private:
  void* handle_;
};
}  // namespace

extern "C" int odrxGetAPIVersion(int& major, int& minor, int& revision, int& build) {
  major = 3;
  minor = 5;
  revision = 0;
  build = 0;
  return 0;
}

// The first call takes the handle over; later ones give the same object again.
extern "C" OdRxModule* odrxCreateModuleObject(void*& handle) {
  if (!module) module = new CommandModule(std::exchange(handle, nullptr));
  return module;
}

extern "C" int kvrxEntryPoint(int message, void* /*packet*/) {
  static CTARNCmdsApp application;
  switch (message) {
    case kInitAppMsg:
      application.start();
      break;
    case kUnloadAppMsg:
      application.stop();
      break;
    case kLoadDwgMsg:
      lispDefunTable();
      break;
    case kUnloadDwgMsg:
      lispUndefTable();
      break;
    case kInvkSubrMsg:
      lispInvokeFunction();
      break;
  }
  return 0;
}
