#include "database/dictionary.h"

#include "core/equivalent_names.h"
#include "database/drawing_state.h"
#include "database/entity_lists.h"
#include "database/external_references.h"
#include "database/named_tables.h"
#include "database/object_access.h"
#include "database/stored_values.h"
#include "database/symbol_names.h"

ODRX_DEFINE(OdDbDictionary, OdDbObject, L"DICTIONARY")
ODRX_DEFINE(OdDbDictionaryWithDefault, OdDbDictionary, L"ACDBDICTIONARYWDFLT")
ODRX_DEFINE(OdDbPlaceHolder, OdDbObject, L"ACDBPLACEHOLDER")
ODRX_DEFINE(OdDbDictionaryVar, OdDbObject, L"DICTIONARYVAR")
ODRX_DEFINE(OdDbXrecord, OdDbObject, L"XRECORD")

static OdDbObjectId live(OdDbObjectId id) { return id.isResident() ? id : OdDbObjectId(); }

struct DictionaryEntries {
  // First the name as displayed, then the exact name if they differ, since files may contain
  // several names that look alike.
  using Key = std::pair<OdString, OdString>;
  struct Less {
    bool operator()(const Key& a, const Key& b) const {
      const int order = compareNoCase(a.first, b.first);
      return order ? order < 0 : compareNoCase(a.second, b.second) < 0;
    }
  };
  std::map<Key, OdDbObjectId, Less> byName;
  std::unordered_map<OdDbObjectId, OdString> names;

  static Key keyOf(std::wstring_view name) {
    const OdString seen = visibleName(name);
    return {seen, seen == name ? OdString() : OdString(name)};
  }
  static const OdString& nameOf(const Key& key) { return key.second.empty() ? key.first : key.second; }
  OdDbObjectId get(std::wstring_view name) const {
    auto at = byName.find(keyOf(name));
    return at == byName.end() ? OdDbObjectId() : at->second;
  }
  // Spelling of the existing entry that looks like this name; the name itself if there is none.
  OdString known(std::wstring_view name, const OdDbDictionary& dictionary) const {
    if (keepsExactNames || live(get(name)) || !isLikeTable(dictionary)) return OdString(name);
    const OdString seen = visibleName(name);
    for (auto at = byName.lower_bound({seen, {}}); at != byName.end() && equalNoCase(at->first.first, seen); ++at)
      if (live(at->second)) return nameOf(at->first);
    return OdString(name);
  }
  // A null id removes the entry.
  void set(const OdString& name, OdDbObjectId id) {
    if (OdDbObjectId old = get(name)) {
      names.erase(old);
      byName.erase(keyOf(name));
    }
    if (id) {
      names[id] = name;
      byName[keyOf(name)] = id;
    }
  }
};

namespace {
class EntryChange final : public LoggedChange {
 public:
  EntryChange(DictionaryEntries& entries, const OdString& name)
      : entries_(entries), name_(name), other_(entries.get(name)) {
    if (other_) name_ = entries.names[other_];  // original spelling
  }
  void swap() override {
    OdDbObjectId now = entries_.get(name_);
    OdString spelled = now ? entries_.names[now] : name_;
    entries_.set(name_, other_);
    other_ = now;
    name_ = spelled;
  }

 private:
  DictionaryEntries& entries_;
  OdString name_;
  OdDbObjectId other_;
};

class OwnerChange final : public LoggedChange {
 public:
  OwnerChange(OdDbStub* slot, OdDbStub* owner) : slot_(slot), other_(owner) { swap(); }
  void swap() override { slot_->setOwner(std::exchange(other_, slot_->owner())); }

 private:
  OdDbStub *slot_, *other_;
};
}  // namespace

OdDbDictionary::OdDbDictionary() : entries_(std::make_unique<DictionaryEntries>()) {}
OdDbDictionary::~OdDbDictionary() = default;
OdDbDictionary::OdDbDictionary(const OdDbDictionary& source)
    : OdDbObject(source),
      entries_(std::make_unique<DictionaryEntries>()),
      hard_(source.hard_),
      mergeStyle_(source.mergeStyle_) {}
OdDbDictionary& OdDbDictionary::operator=(const OdDbDictionary& source) {
  OdDbObject::operator=(source);
  hard_ = source.hard_;
  mergeStyle_ = source.mergeStyle_;
  return *this;
}

OdDbObjectId OdDbDictionary::getAt(std::wstring_view name) const {
  return live(entries_->get(entries_->known(name, *this)));
}

OdResult OdDbDictionary::getAt(std::wstring_view name, OdDbObjectId& id) const {
  id = getAt(name);
  return id ? eOk : eKeyNotFound;
}

OdString OdDbDictionary::nameAt(OdDbObjectId id) const {
  auto at = entries_->names.find(live(id));
  return at == entries_->names.end() ? OdString() : at->second;
}

int OdDbDictionary::numEntries() const { return int(entries().size()); }

std::vector<OdDbDictionary::Entry> OdDbDictionary::entries() const {
  std::vector<Entry> all;
  all.reserve(entries_->byName.size());
  for (const auto& [key, id] : entries_->byName) {
    if (id.isResident()) all.push_back({DictionaryEntries::nameOf(key), id});
  }
  return all;
}

void OdDbDictionary::setEntry(const OdString& name, OdDbObjectId id) {
  assertWriteEnabled(std::make_unique<EntryChange>(*entries_, name));
  entries_->set(name, id);
}

OpenedObject OdDbDictionary::setObjectAt(const OdString& wanted, std::unique_ptr<OdDbObject>& object,
                                         OdDbHandle handle) {
  if (!objectId() || !isWriteEnabled() || wanted.empty()) return ObjectAccess::refused(eInvalidInput);
  OdString name = wanted;
  if (name == L"*" || equalNoCase(name, L"*A")) {
    while (getAt(name = formatText(L"*A%d", ++lastUnnamed_))) {
    }
  }
  OdResult result;
  OdDbStub* slot = database()->state().place(object, objectId(), handle, result);
  if (!slot) return ObjectAccess::refused(result);
  eraseAt(name);
  setEntry(name, OdDbObjectId(slot));
  ObjectAccess::extras(*slot->object).links.persistentReactors.add(objectId());
  return database()->state().notifyAppended(slot);
}

OdResult OdDbDictionary::remove(std::wstring_view given) {
  const OdString name = entries_->known(given, *this);
  if (!entries_->get(name)) return eKeyNotFound;
  setEntry(name, {});
  return eOk;
}

OdResult OdDbDictionary::remove(OdDbObjectId id) {
  auto at = entries_->names.find(id);
  return at == entries_->names.end() ? eKeyNotFound : remove(OdString(at->second));
}

OdResult OdDbDictionary::eraseAt(std::wstring_view name) {
  OpenedObject object(getAt(name), OdDb::kForWrite, kOpenOnLockedLayer);
  remove(name);
  if (!object.object()) return eKeyNotFound;
  return object.object()->ownerId() == objectId() ? object.object()->erase() : eOk;
}

OdResult OdDbDictionary::setName(std::wstring_view oldName, const OdString& newName) {
  const OdDbObjectId id = getAt(oldName);
  if (!id) return eKeyNotFound;
  if (newName.empty()) return eInvalidInput;
  if (OdDbObjectId other = getAt(newName); other && other != id) return eDuplicateKey;
  // Layouts and styles store their name as well, so they change, too.
  if (OpenedObject named(id, OdDb::kForWrite); named.object()) named.object()->assertWriteEnabled();
  remove(id);
  setEntry(newName, id);
  return eOk;
}

bool isLikeTable(const OdDbDictionary& dictionary) {
  const OdDbStub* owner = dictionary.ownerId().stub();
  const auto* around = castTo<OdDbDictionary>(static_cast<const OdRxObject*>(owner ? owner->object : nullptr));
  return around && around->nameAt(dictionary.objectId()).starts_with(L"ACAD_");
}

void OdDbDictionary::makeKeysUnique() {
  if (entries_->byName.size() < 2) return;
  std::optional<OdString> last;
  int number = 1;
  for (const auto& [name, id] : entries()) {
    const OdString seen = visibleName(name);
    if (!last || !equalNoCase(seen, *last)) {
      last = seen;
      number = 1;
      continue;
    }
    while (setName(name, formatText(L"%s_%d", seen, ++number)) == eDuplicateKey) {
    }
  }
}

OdResult OdDbDictionary::takeOver(OdDbObjectId id, const OdString& name) {
  if (has(name)) return eDuplicateKey;
  OpenedObject entry(id, OdDb::kForWrite);
  const auto before =
      open<OdDbDictionary>(entry.object() ? entry.object()->ownerId() : OdDbObjectId(), OdDb::kForWrite);
  if (!before) return eKeyNotFound;
  before->remove(id);
  assertWriteEnabled(std::make_unique<OwnerChange>(id.stub(), objectId().stub()));
  setEntry(name, id);
  entry.object()->removePersistentReactor(before->objectId());
  entry.object()->addPersistentReactor(objectId());
  return eOk;
}

void OdDbDictionary::setTreatElementsAsHard(bool hard) { change(hard_, hard); }

// ---- Dictionary with a default entry ----

OdResult OdDbDictionaryWithDefault::getAt(std::wstring_view name, OdDbObjectId& id) const {
  if (!OdDbDictionary::getAt(name, id)) return eOk;
  id = live(default_);
  return id ? eOk : eKeyNotFound;
}
void OdDbDictionaryWithDefault::setDefaultId(OdDbObjectId id) { change(default_, id); }

void OdDbDictionaryVar::setValue(const OdString& value) { change(value_, value); }
void OdDbXrecord::setFromRbChain(OdResBufList data) { change(data_, std::move(data)); }

// ---- Serialisation ----

OdResult OdDbDictionary::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbDictionary");
  if (hard_) filer.wrInt8(280, 1);
  filer.wrInt8(281, int8_t(mergeStyle_));
  if (filer.filerType() == OdDb::kCopyFiler) return eOk;  // the entries of a copy are added one by one
  for (const auto& [name, id] : entries()) {
    if (isFileDefinition(id.objectClass()) && referenceBehind(*id.database(), name)) continue;
    filer.wrString(3, name);
    filer.wrObjectId(hard_ ? 360 : 350, id);
  }
  return eOk;
}

OdResult OdDbDictionary::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbDictionary")) return eBadDxfSequence;
  OdString name;
  OdDbObjectIdArray unnamed;
  while (int group = filer.nextItem()) {
    if (group == 280) hard_ = filer.rdBool();
    if (group == 281) mergeStyle_ = filer.rdInt8();
    if (group == 3) name = filer.rdString();
    if (group != 350 && group != 360) continue;
    const OdDbObjectId id = filer.rdObjectId();
    if (!id || entries_->names.contains(id)) continue;  // an object can't have two entries
    if (name.empty())
      unnamed.append(id);
    else
      setEntry(name, id);
  }
  for (OdDbObjectId id : unnamed) {
    if (entries_->names.contains(id)) continue;
    while (entries_->get(name = formatText(L"*A%d", ++lastUnnamed_))) {
    }
    setEntry(name, id);
  }
  return eOk;
}

template <class Self, class Row>
void OdDbDictionaryWithDefault::storedValues(Self& s, const Row& row) {
  row(340, s.default_, always);
}
STORED_BY_ROWS(OdDbDictionaryWithDefault, OdDbDictionary, L"AcDbDictionaryWithDefault")

template <class Self, class Row>
void OdDbDictionaryVar::storedValues(Self& s, const Row& row) {
  row.derived(280, 0);
  row(1, s.value_);
}
STORED_BY_ROWS(OdDbDictionaryVar, OdDbObject, L"DictionaryVariables")

OdResult OdDbXrecord::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbXrecord");
  filer.wrInt8(280, int8_t(mergeStyle_));
  const auto isGone = [](const OdResBuf& item) { return idOf(item).isErased() && idOf(item).objectClass(); };
  if (filer.filerType() == OdDb::kCopyFiler || std::ranges::none_of(data_, isGone)) {
    filer.wrResBufs(data_);
    return eOk;
  }
  OdResBufList data = data_;
  for (OdResBuf& item : data)
    // Undo may restore the object, but in a file the reference would be invalid.
    if (isGone(item)) item = idGroup(item.type, {});
  filer.wrResBufs(data);
  return eOk;
}

OdResult OdDbXrecord::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbXrecord")) return eBadDxfSequence;
  data_.clear();
  if (filer.nextItem() == 280)
    mergeStyle_ = filer.rdInt8();
  else
    filer.pushBackItem();
  while (filer.nextItem()) data_.push_back(filer.rdResBuf());
  return eOk;
}
