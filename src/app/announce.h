// Registry of classes and functions by name, so that a source file can add something to the module without being
// included anywhere.
//
//   ANNOUNCE_COMMAND(LineCmd);            // after the class; command_table.cpp defines its names and flags
//   ANNOUNCE(installMirrorDrawReactors);  // after the function; called when the module starts
#pragma once
#include <memory>
#include <stdexcept>
#include <string>
#include <typeinfo>

class Announcement {
 public:
  using AnyFunction = void (*)();
  template <class F>
  Announcement(const char* name, F* function)
      : Announcement(name, typeid(F), reinterpret_cast<AnyFunction>(function)) {}
  Announcement(const char* name, const std::type_info& type, AnyFunction function);

  static const Announcement& find(const char* name);  // throws std::logic_error if the name isn't registered

  const char* const name;
  const std::type_info& type;
  const AnyFunction function;
  const Announcement* const next;
};

// Throws std::logic_error if the name isn't registered or has another type.
template <class F>
F* announced(const char* name) {
  const Announcement& found = Announcement::find(name);
  if (found.type != typeid(F)) throw std::logic_error(std::string(name) + " was announced with another type");
  return reinterpret_cast<F*>(found.function);
}

// Factory function that creates an object and returns it as its base class.
template <class Base, class... A>
using Maker = std::unique_ptr<Base>(A...);
template <class Class, class Base, class... A>
std::unique_ptr<Base> make(A... arguments) {
  return std::make_unique<Class>(arguments...);
}

#define ANNOUNCE(function) static const Announcement announced_##function(#function, &function)
#define ANNOUNCE_CLASS(Class, ...) static const Announcement announced_##Class(#Class, &make<Class, __VA_ARGS__>)
