#include "app/announce.h"

// A linked list needs no constructor, so it is valid when static initializers add to it.
static const Announcement* latest = nullptr;

Announcement::Announcement(const char* name, const std::type_info& type, AnyFunction function)
    : name(name), type(type), function(function), next(latest) {
  latest = this;
}

const Announcement& Announcement::find(const char* name) {
  static const auto byName = [] {
    std::unordered_map<std::string_view, const Announcement*> names;
    for (const Announcement* a = latest; a; a = a->next) names[a->name] = a;
    return names;
  }();
  const auto at = byName.find(name);
  if (at == byName.end()) throw std::logic_error(std::string("The module has nothing called ") + name);
  return *at->second;
}
