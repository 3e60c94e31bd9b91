// A number that is kept for each open drawing and offered again at its prompt.
#pragma once
#include "common/variable_store.h"

class RememberedNumber {
 public:
  constexpr explicit RememberedNumber(const wchar_t* name, double first = 1) : name_(name), first_(first) {}
  double get() const {
    double value = first_;
    KvGlobalVarManager::instance().getReal(name_, value);
    return value;
  }
  void set(double value) const {
    KvGlobalVarManager::instance().registerVar(KvGlobalVarManager::kPerDocument, name_);
    KvGlobalVarManager::instance().setReal(name_, value);
  }

 private:
  const wchar_t* name_;
  double first_;
};
