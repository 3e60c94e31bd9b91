// The settings of a user: a tree of keys with typed values, names ignoring case. Dialogs, system variables and
// commands keep theirs in it. It lives in memory and, once opened, in one text file.
#pragma once
#include <cstdint>
#include <vector>

#include "core/text.h"

// A key by its path. It need not exist: reading gives the fallbacks, the first value written makes it.
class ProfileKey {
 public:
  ProfileKey() = default;
  explicit ProfileKey(OdString path) : path_(std::move(path)) {}
  const OdString& path() const { return path_; }
  ProfileKey operator/(std::wstring_view subKey) const;  // "a\b" goes down two levels

  bool exists() const;
  std::vector<OdString> subKeys() const;  // as first spelled, in the order they were made
  std::vector<OdString> values() const;
  void create() const;  // empty, when it is missing
  enum Kind { kNothing, kText, kInteger, kReal, kBytes };
  Kind kindOf(std::wstring_view name) const;
  bool hasValue(std::wstring_view name) const { return kindOf(name) != kNothing; }

  // Texts and numbers read each other's values where they make sense. The name "" is the default value of the key.
  OdString text(std::wstring_view name, std::wstring_view fallback = {}) const;
  int64_t integer(std::wstring_view name, int64_t fallback = 0) const;
  double real(std::wstring_view name, double fallback = 0) const;
  std::vector<uint8_t> bytes(std::wstring_view name) const;
  void setText(std::wstring_view name, std::wstring_view value) const;
  void setInteger(std::wstring_view name, int64_t value) const;
  void setReal(std::wstring_view name, double value) const;
  void setBytes(std::wstring_view name, const std::vector<uint8_t>& value) const;

  void removeValue(std::wstring_view name) const;
  void remove() const;  // the key and everything below it

 private:
  OdString path_;
};

ProfileKey profileKey(const wchar_t* path);  // below the root of the user
ProfileKey productKey();
ProfileKey currentProfile();  // where dialogs, variables and folders are kept
ProfileKey fixedProfile();    // what all profiles share
ProfileKey dialogSettings();  // one key below it for each dialog

// Reads the settings of a folder and keeps them there from now on. Without it nothing is written to disk.
bool openProfile(const OdString& folder);
OdString profileFolder();  // without openProfile one that is gone when the program ends
OdString folderOfUnsavedWork();
bool isLeftUnsaved(const OdString& file);  // by an earlier run: it lies there, and in no place that a user has chosen
bool saveProfile();                        // true as well when there is nothing to save
