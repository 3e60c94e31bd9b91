// Lets a file add a class or a function to the module without including it anywhere: others look it up by name.
//
//   ANNOUNCE_COMMAND(LineCmd);           // beside the class: command_table.cpp gives it its names and flags
//   ANNOUNCE(installMirrorDrawReactors);  // beside the function: called at the start of the module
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

  static const Announcement& find(const char* name);  // throws std::logic_error when nobody has announced it

  const char* const name;
  const std::type_info& type;
  const AnyFunction function;
  const Announcement* const next;
};

// Throws std::logic_error when nobody has announced the name, or with another type.
template <class F>
F* announced(const char* name) {
  const Announcement& found = Announcement::find(name);
  if (found.type != typeid(F)) throw std::logic_error(std::string(name) + " was announced with another type");
  return reinterpret_cast<F*>(found.function);
}

// A function that makes an object of the class, known by its base.
template <class Base, class... A>
using Maker = std::unique_ptr<Base>(A...);
template <class Class, class Base, class... A>
std::unique_ptr<Base> make(A... arguments) {
  return std::make_unique<Class>(arguments...);
}

#define ANNOUNCE(function) static const Announcement announced_##function(#function, &function)
#define ANNOUNCE_CLASS(Class, ...) static const Announcement announced_##Class(#Class, &make<Class, __VA_ARGS__>)
