#include "loaded_module.h"

#include <dlfcn.h>

#include <stdexcept>

#include "core/module.h"
#include "editor/lisp.h"

static int (*sendMessage)(int message, void* packet) = nullptr;

template <class F>
static F* function(void* handle, const std::string& file, const char* name) {
  auto* found = reinterpret_cast<F*>(dlsym(handle, name));
  if (!found) throw std::runtime_error(file + " is not a command module: it lacks " + name);
  return found;
}

LoadedModule::LoadedModule(const std::string& file) : handle_(dlopen(file.c_str(), RTLD_LAZY | RTLD_LOCAL)) {
  if (!handle_) throw std::runtime_error(std::string("The commands cannot be loaded: ") + dlerror());
  int major = 0, minor = 0, revision = 0, build = 0;
  function<int(int&, int&, int&, int&)>(handle_, file, "odrxGetAPIVersion")(major, minor, revision, build);
  if (major != 3 || minor != 5) throw std::runtime_error(file + " was built for another version of this program");
  sendMessage = function<int(int, void*)>(handle_, file, "kvrxEntryPoint");
  void* given = handle_;
  module_ = function<OdRxModule*(void*&)>(handle_, file, "odrxCreateModuleObject")(given);
  module_->initApp();
  callLispFunction = [](int) { sendMessage(kInvkSubrMsg, nullptr); };
  kvDocManagerPtr()->addReactor(this);
  if (KvApDocument* document = kvDocManagerPtr()->curDocument()) documentActivated(document);
}

LoadedModule::~LoadedModule() {
  kvDocManagerPtr()->removeReactor(this);
  KvApDocument* current = kvDocManagerPtr()->curDocument();
  for (KvApDocument* document : told_) {
    kvDocManagerPtr()->activate(document);
    sendMessage(kUnloadDwgMsg, module_);
  }
  kvDocManagerPtr()->activate(current);
  callLispFunction = [](int) {};
  module_->uninitApp();
  module_->deleteModule();
  dlclose(handle_);
}

// The module works on the current drawing, so it is notified when a drawing becomes current for the first time.
void LoadedModule::documentActivated(KvApDocument* document) {
  if (told_.insert(document).second) sendMessage(kLoadDwgMsg, module_);
}

void LoadedModule::documentToBeDestroyed(KvApDocument* document) {
  if (told_.erase(document) && document == kvDocManagerPtr()->curDocument()) sendMessage(kUnloadDwgMsg, module_);
}
