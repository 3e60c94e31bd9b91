// Registry through which modules offer interfaces and functions to each other, by name. It owns none of them.
#pragma once
#include <map>
#include <typeinfo>

#include "core/text.h"

class CLmUnknown {
 public:
  virtual ~CLmUnknown() = default;
};

class CLmSystem {
 public:
  static CLmSystem& instance();

  void registerInterface(const OdString& name, CLmUnknown* service) { interfaces_[name] = service; }
  void removeInterface(const OdString& name) { interfaces_.erase(name); }
  template <class T>
  T* find(const OdString& name) const {  // null if it isn't registered
    auto at = interfaces_.find(name);
    return at == interfaces_.end() ? nullptr : dynamic_cast<T*>(at->second);
  }

  // Functions: setValue(L"GetEntityNameFun", &nameOf), getValue<bool(OdRxObject*, OdString&)>(L"GetEntityNameFun")
  template <class F>
  void setValue(const OdString& name, F* function) {
    setValue(name, typeid(F), reinterpret_cast<void (*)()>(function));
  }
  void setValue(const OdString& name, const std::type_info& type, void (*function)()) {
    functions_[name] = {&type, function};
  }
  template <class F>
  F* getValue(const OdString& name) const {  // null if it isn't registered or has another type
    auto at = functions_.find(name);
    const bool fits = at != functions_.end() && *at->second.type == typeid(F);
    return fits ? reinterpret_cast<F*>(at->second.function) : nullptr;
  }
  bool contains(const OdString& name) const { return functions_.count(name); }
  void remove(const OdString& name) { functions_.erase(name); }

 private:
  struct Function {
    const std::type_info* type;
    void (*function)();
  };
  std::map<OdString, CLmUnknown*> interfaces_;
  std::map<OdString, Function> functions_;
};
