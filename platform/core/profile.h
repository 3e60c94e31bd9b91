// The user's settings: a tree of keys with typed values and case-insensitive names, used by dialogs, system variables
// and commands. It is kept in memory and, after openProfile(), in one text file.
#pragma once
#include <cstdint>
#include <vector>

#include "core/text.h"

// A key, identified by its path. It need not exist: reading returns the fallbacks, and writing the first value creates
// it.
class ProfileKey {
 public:
  ProfileKey() = default;
  explicit ProfileKey(OdString path) : path_(std::move(path)) {}
  const OdString& path() const { return path_; }
  ProfileKey operator/(std::wstring_view subKey) const;  // "a\b" goes down two levels

  bool exists() const;
  std::vector<OdString> subKeys() const;  // as first spelled, in order of creation
  std::vector<OdString> values() const;
  void create() const;  // creates an empty key if it is missing
  enum Kind { kNothing, kText, kInteger, kReal, kBytes };
  Kind kindOf(std::wstring_view name) const;
  bool hasValue(std::wstring_view name) const { return kindOf(name) != kNothing; }

  // Texts and numbers are converted into each other where that makes sense. The name "" is the key's default value.
  OdString text(std::wstring_view name, std::wstring_view fallback = {}) const;
  int64_t integer(std::wstring_view name, int64_t fallback = 0) const;
  double real(std::wstring_view name, double fallback = 0) const;
  std::vector<uint8_t> bytes(std::wstring_view name) const;
  void setText(std::wstring_view name, std::wstring_view value) const;
  void setInteger(std::wstring_view name, int64_t value) const;
  void setReal(std::wstring_view name, double value) const;
  void setBytes(std::wstring_view name, const std::vector<uint8_t>& value) const;

  void removeValue(std::wstring_view name) const;
  void remove() const;  // removes the key and everything below it

 private:
  OdString path_;
};

ProfileKey productKey();
ProfileKey currentProfile();  // for dialogs, variables and folders
ProfileKey fixedProfile();    // shared by all profiles
ProfileKey dialogSettings();  // has one subkey for each dialog

uint64_t profileChanges();  // counts all writes to the settings: cached values are out of date once it changes

// Loads the settings from a folder and saves them there from now on. Before this call nothing is written to disk.
bool openProfile(const OdString& folder);
OdString profileFolder();  // a temporary folder before openProfile()
OdString folderOfUnsavedWork();
bool isRecoveryFile(const OdString& file);  // a recovery file of an earlier run, not in a folder chosen by the user
bool saveProfile();                         // also true if there is nothing to save
