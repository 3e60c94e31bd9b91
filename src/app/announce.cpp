#include "app/announce.h"

#include <cstring>
#include <stdexcept>

// Announcements are made before anything else of the module runs: a plain list needs nothing to stand already.
static const Announcement* latest = nullptr;

Announcement::Announcement(const char* name, const std::type_info& type, AnyFunction function)
    : name(name), type(type), function(function), next(latest) {
  latest = this;
}

const Announcement* Announcement::first() { return latest; }

Announcement::AnyFunction Announcement::find(const char* name, const std::type_info& type) {
  static const auto byName = [] {
    std::unordered_map<std::string_view, const Announcement*> names;
    for (const Announcement* a = latest; a; a = a->next) names[a->name] = a;
    return names;
  }();
  auto at = byName.find(name);
  if (at == byName.end()) return nullptr;
  if (at->second->type != type) throw std::logic_error(std::string(name) + " was announced with another type");
  return at->second->function;
}
