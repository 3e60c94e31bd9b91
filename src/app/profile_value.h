// A value stored in the user's profile. Can be passed to `field` in a dialog (windows/fields.h), like Remembered.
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
