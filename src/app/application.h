// Starts and stops the module: creates its parts when the host loads it, and destroys them when it is unloaded.
#pragma once
#include <memory>
#include <vector>

class ModulePart;

class CTARNCmdsApp {
 public:
  CTARNCmdsApp();
  ~CTARNCmdsApp();
  void start();
  void stop();

 private:
  std::vector<std::unique_ptr<ModulePart>> parts_;
};

extern "C" int kvrxEntryPoint(int message, void* packet);
