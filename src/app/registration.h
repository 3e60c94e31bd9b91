// Registry of classes and functions by name, so that a source file can add something to the module without being
// included anywhere.
//
//   REGISTER_COMMAND(LineCmd);            // after the class; command_table.cpp defines its names and flags
//   REGISTER(attachPdfUnderlay);          // after the function; other folders find it by its name
#pragma once
#include <memory>
#include <stdexcept>
#include <string>
#include <typeinfo>

class Registration {
 public:
  using AnyFunction = void (*)();
  template <class F>
  Registration(const char* name, F* function)
      : Registration(name, typeid(F), reinterpret_cast<AnyFunction>(function)) {}
  Registration(const char* name, const std::type_info& type, AnyFunction function);

  static const Registration& find(const char* name);  // throws std::logic_error if the name isn't registered

  const char* const name;
  const std::type_info& type;
  const AnyFunction function;
  const Registration* const next;
};

// Throws std::logic_error if the name isn't registered or has another type.
template <class F>
F* findRegistered(const char* name) {
  const Registration& found = Registration::find(name);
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

#define REGISTER(function) static const Registration registered_##function(#function, &function)
#define REGISTER_CLASS(Class, ...) static const Registration registered_##Class(#Class, &make<Class, __VA_ARGS__>)
