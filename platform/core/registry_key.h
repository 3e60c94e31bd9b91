// One key of the user's settings, for other modules. Unlike core/profile.h it doesn't convert values: one of another
// type counts as missing.
//
//   KvRegistry key;
//   key.setKey(currentProfile(), L"Plotting");
//   uint32_t copies = 1;
//   key.readDword(L"Copies", copies);   // stays 1 if there is no such value
#pragma once
#include <optional>

#include "core/profile.h"

class KvRegistry {
 public:
  void setKey(const ProfileKey& root, const OdString& subKey) { key_ = root / subKey; }

  // Return false before setKey, or if there is no such value; `value` is unchanged then. Reading also creates the key.
  bool readDword(const OdString& name, uint32_t& value) const;
  bool readString(const OdString& name, OdString& value) const;
  bool readBinary(const OdString& name, std::vector<uint8_t>& value) const;
  bool writeDword(const OdString& name, uint32_t value) const;
  bool writeString(const OdString& name, const OdString& value) const;
  bool writeBinary(const OdString& name, const std::vector<uint8_t>& value) const;
  bool deleteValue(const OdString& name) const;
  // Appends the names of subkeys and values, and the texts of the values; "" for other types. False if there are none.
  bool enumerate(std::vector<OdString>* subKeys, std::vector<OdString>* names, std::vector<OdString>* values) const;

 private:
  bool has(const OdString& name, ProfileKey::Kind kind) const;
  bool open() const;

  std::optional<ProfileKey> key_;
};
