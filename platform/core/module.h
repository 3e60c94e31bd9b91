// Interface of a plug-in library with commands, which the host program loads. The library exports
//   odrxGetAPIVersion(int& major, int& minor, int& revision, int& build)   the platform it was built for
//   odrxCreateModuleObject(void*& handle)                                  its one module object
//   kvrxEntryPoint(int message, void* packet)                              notifications from the host
#pragma once
#include "core/text.h"

enum ApplicationMessage {
  kInitAppMsg = 1,
  kUnloadAppMsg = 2,
  kLoadDwgMsg = 3,    // a drawing was opened; it is the current one
  kUnloadDwgMsg = 4,  // it is about to be closed
  kInvkSubrMsg = 5,   // one of the module's LISP functions is called
};

class OdRxModule {
 public:
  virtual void* sysData() const = 0;  // the handle passed to odrxCreateModuleObject
  virtual OdString moduleName() const = 0;
  virtual int initApp() = 0;
  virtual int uninitApp() = 0;
  virtual void deleteModule() = 0;

 protected:
  virtual ~OdRxModule() = default;
};
