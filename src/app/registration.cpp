#include "app/registration.h"

// A linked list needs no constructor, so it is valid when static initializers add to it.
static const Registration* latest = nullptr;

Registration::Registration(const char* name, const std::type_info& type, AnyFunction function)
    : name(name), type(type), function(function), next(latest) {
  latest = this;
}

const Registration& Registration::find(const char* name) {
  static const auto byName = [] {
    std::unordered_map<std::string_view, const Registration*> names;
    for (const Registration* a = latest; a; a = a->next) names[a->name] = a;
    return names;
  }();
  const auto at = byName.find(name);
  if (at == byName.end()) throw std::logic_error(std::string("The module has nothing called ") + name);
  return *at->second;
}
