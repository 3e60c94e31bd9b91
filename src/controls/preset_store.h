// Named presets stored in the user's profile. The Setup type lists its values in a static function `eachValue`. The
// preset "Standard" is displayed in capitals and can't be renamed or deleted.
#pragma once
#include <algorithm>
#include <vector>

#include "core/profile.h"
#include "core/text.h"

inline bool isStandardSetup(const OdString& name) { return equalNoCase(name, L"Standard"); }

template <class Setup>
class PresetStore {
 public:
  // `usual` contains the default presets: they are created if there are none yet, and come first in the list.
  PresetStore(const wchar_t* dialog, std::vector<Setup> usual) : dialog_(dialog), usual_(std::move(usual)) {}

  std::vector<OdString> names() const {
    if (!key().exists())
      for (const Setup& setup : usual_) write(setup);
    std::vector<OdString> names = key().subKeys();
    const auto place = [this](const OdString& name) {
      return std::ranges::find_if(usual_, [&](const Setup& usual) { return equalNoCase(usual.name, name); });
    };
    std::ranges::stable_sort(names, {}, place);
    for (OdString& name : names)
      if (isStandardSetup(name)) name = L"STANDARD";
    return names;
  }

  // Members without a stored value are unchanged.
  bool read(const OdString& name, Setup& setup) const {
    const ProfileKey stored = key() / name;
    if (name.empty() || !stored.exists()) return false;
    Setup::eachValue(setup, Reader{stored});
    return true;
  }
  void write(const Setup& setup) const {
    Setup::eachValue(setup, Writer{key() / (isStandardSetup(setup.name) ? OdString(L"Standard") : setup.name)});
  }
  void remove(const OdString& name) const { (key() / name).remove(); }

 private:
  struct Reader {
    ProfileKey key;
    void operator()(const wchar_t* name, int& value) const { value = int(key.integer(name, value)); }
    void operator()(const wchar_t* name, bool& value) const { value = key.integer(name, value); }
    void operator()(const wchar_t* name, OdString& value) const { value = key.text(name); }
  };
  struct Writer {
    ProfileKey key;
    void operator()(const wchar_t* name, int value) const { key.setInteger(name, value); }
    void operator()(const wchar_t* name, const OdString& value) const { key.setText(name, value); }
  };
  ProfileKey key() const { return dialogSettings() / dialog_ / L"setups"; }

  const wchar_t* dialog_;
  const std::vector<Setup> usual_;
};
