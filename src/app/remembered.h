// A value that a command remembers as the default for its next run.
//
//   constexpr Remembered<int> lastInscribed{L"GlbKey_Polygon_Mode", 1};   // 1 is the initial value
//   int inscribed = lastInscribed.get();
//   lastInscribed.set(inscribed);
//
// Supports numbers, strings, points, vectors, bools and enums; rememberedObject() those of any other type. By default
// each open drawing has its own value; to share one: {L"key_ArrayUi_Type", 0, RememberedFor::kProgram}. Can be passed
// to `field` in a dialog (windows/fields.h).
//
// Values last until the program ends. Those that last longer are in the user's profile: core/profile.h, DialogValue.
#pragma once
#include <any>
#include <string>
#include <type_traits>

#include "core/text.h"
#include "geometry/point.h"

enum class RememberedFor { kDrawing, kProgram };

// Leaves `value` unchanged if there is no stored value.
void recall(const wchar_t* name, int& value);
void recall(const wchar_t* name, double& value);
void recall(const wchar_t* name, OdString& value);
void recall(const wchar_t* name, OdGePoint3d& value);
void recall(const wchar_t* name, OdGeVector3d& value);
void keep(const wchar_t* name, RememberedFor scope, int value);
void keep(const wchar_t* name, RememberedFor scope, double value);
void keep(const wchar_t* name, RememberedFor scope, const OdString& value);
void keep(const wchar_t* name, RememberedFor scope, const OdGePoint3d& value);
void keep(const wchar_t* name, RememberedFor scope, const OdGeVector3d& value);

template <class T>
class Remembered {
  static constexpr bool isText = std::is_same_v<T, OdString>;
  using First = std::conditional_t<isText, const wchar_t*, T>;
  using Kept = std::conditional_t<std::is_integral_v<T> || std::is_enum_v<T>, int, T>;

 public:
  constexpr explicit Remembered(const wchar_t* name, RememberedFor scope = RememberedFor::kDrawing)
      : Remembered(name, usual(), scope) {}
  constexpr Remembered(const wchar_t* name, First first, RememberedFor scope = RememberedFor::kDrawing)
      : name_(name), first_(first), scope_(scope) {}

  T get() const { return get(T(first_)); }
  T get(const T& first) const {  // for an initial value computed at run time
    Kept value = Kept(first);
    ::recall(name_, value);
    return T(value);
  }
  void set(const T& value) const { ::keep(name_, scope_, Kept(value)); }
  void recall(T& value) const { value = get(); }
  void keep(const T& value) const { set(value); }

 private:
  static constexpr First usual() {
    if constexpr (isText) return L"";
    return First();
  }

  const wchar_t* name_;
  First first_;
  RememberedFor scope_;
};
template <class T>
Remembered(const wchar_t*, T, RememberedFor = RememberedFor::kDrawing)
    -> Remembered<std::conditional_t<std::is_same_v<T, const wchar_t*>, OdString, T>>;

// An object that exists as long as the drawing. Created on first use.
std::any& objectOfDrawing(const wchar_t* name);
template <class T>
T& rememberedObject(const wchar_t* name) {
  std::any& object = objectOfDrawing(name);
  if (!object.has_value()) object = T();
  return *std::any_cast<T>(&object);
}
