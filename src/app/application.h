// The module as a whole: what is made when the host starts it, and taken down again when the host stops it.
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
