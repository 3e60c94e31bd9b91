// The command module, loaded and started. It is told of each drawing and each of its LISP functions that is called.
#pragma once
#include <set>
#include <string>

#include "editor/document.h"

class OdRxModule;

class LoadedModule final : KvApDocManagerReactor {
 public:
  explicit LoadedModule(const std::string& file);  // throws std::runtime_error with one line
  ~LoadedModule() override;                        // stops and unloads it

 private:
  void documentActivated(KvApDocument* document) override;
  void documentToBeDestroyed(KvApDocument* document) override;

  void* handle_;
  OdRxModule* module_;
  std::set<KvApDocument*> told_;  // the drawings that it knows of
};
