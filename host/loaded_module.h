// Loads and starts the command module. Notifies it of each drawing and calls its LISP functions.
#pragma once
#include <set>
#include <string>

#include "editor/document.h"

class OdRxModule;

class LoadedModule final : KvApDocManagerReactor {
 public:
  explicit LoadedModule(const std::string& file);  // throws std::runtime_error with a message of one line
  ~LoadedModule() override;                        // stops and unloads it

 private:
  void documentActivated(KvApDocument* document) override;
  void documentToBeDestroyed(KvApDocument* document) override;

  void* handle_;
  OdRxModule* module_;
  std::set<KvApDocument*> told_;  // drawings that the module was notified of
};
