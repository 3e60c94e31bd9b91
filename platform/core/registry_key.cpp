#include "core/registry_key.h"

bool KvRegistry::open() const {
  if (key_) key_->create();
  return key_.has_value();
}

bool KvRegistry::has(const OdString& name, ProfileKey::Kind kind) const { return open() && key_->kindOf(name) == kind; }

bool KvRegistry::readDword(const OdString& name, uint32_t& value) const {
  if (!has(name, ProfileKey::kInteger)) return false;
  value = uint32_t(key_->integer(name));
  return true;
}
bool KvRegistry::readString(const OdString& name, OdString& value) const {
  if (!has(name, ProfileKey::kText)) return false;
  value = key_->text(name);
  return true;
}
bool KvRegistry::readBinary(const OdString& name, std::vector<uint8_t>& value) const {
  if (!has(name, ProfileKey::kBytes)) return false;
  value = key_->bytes(name);
  return true;
}

bool KvRegistry::writeDword(const OdString& name, uint32_t value) const {
  if (!open()) return false;
  key_->setInteger(name, value);
  return true;
}
bool KvRegistry::writeString(const OdString& name, const OdString& value) const {
  if (!open()) return false;
  key_->setText(name, value);
  return true;
}
bool KvRegistry::writeBinary(const OdString& name, const std::vector<uint8_t>& value) const {
  if (!open()) return false;
  key_->setBytes(name, value);
  return true;
}

bool KvRegistry::deleteValue(const OdString& name) const {
  if (!open() || !key_->hasValue(name)) return false;
  key_->removeValue(name);
  return true;
}

bool KvRegistry::enumerate(std::vector<OdString>* subKeys, std::vector<OdString>* names,
                           std::vector<OdString>* values) const {
  if (!open()) return false;
  const std::vector<OdString> below = subKeys ? key_->subKeys() : std::vector<OdString>();
  const std::vector<OdString> inKey = names && values ? key_->values() : std::vector<OdString>();
  if (subKeys) subKeys->insert(subKeys->end(), below.begin(), below.end());
  for (const OdString& name : inKey) {
    names->push_back(name);
    values->push_back(key_->kindOf(name) == ProfileKey::kText ? key_->text(name) : OdString());
  }
  return !below.empty() || !inKey.empty();
}
