// One key of the user's settings, with values of fixed kinds: a value of another kind counts as missing. What commands
// remember usually goes through core/profile.h, which is less strict.
//
//   KvRegistry key;
//   key.setKey(currentProfile(), L"Plotting");
//   uint32_t copies = 1;
//   key.readDword(L"Copies", copies);   // keeps 1 while there is none
#pragma once
#include <optional>

#include "core/profile.h"

class KvRegistry {
 public:
  void setKey(const ProfileKey& root, const OdString& subKey) { key_ = root / subKey; }

  // All are false before setKey and when there is no such value; `value` stays as it was. Reading makes the key, too.
  bool readDword(const OdString& name, uint32_t& value) const;
  bool readString(const OdString& name, OdString& value) const;
  bool readBinary(const OdString& name, std::vector<uint8_t>& value) const;
  bool writeDword(const OdString& name, uint32_t value) const;
  bool writeString(const OdString& name, const OdString& value) const;
  bool writeBinary(const OdString& name, const std::vector<uint8_t>& value) const;
  bool deleteValue(const OdString& name) const;
  // Appends the keys below and the values; a value that is no text comes with an empty one. False when there are none.
  bool enumerate(std::vector<OdString>* subKeys, std::vector<OdString>* names, std::vector<OdString>* values) const;

 private:
  bool has(const OdString& name, ProfileKey::Kind kind) const;
  bool open() const;

  std::optional<ProfileKey> key_;
};
