// A choice that the user's profile keeps from one start of the program to the next. The field of a dialog takes it at
// the end of its row (windows/fields.h), as it takes a Remembered.
//
//   field(kExplode, explodes_, ProfileValue{dialogSettings() / L"insert_dialog", L"Explode", 0});
#pragma once
#include "core/profile.h"

struct ProfileValue {
  ProfileKey key;
  const wchar_t* name;
  int first = 0;

  int get() const { return int(key.integer(name, first)); }
  void set(int value) const { key.setInteger(name, value); }
  void recall(int& value) const { value = get(); }
  void keep(int value) const { set(value); }
};
