// Extended data (XDATA), extension dictionaries and fields of objects.
#include "database/extended_data.h"

#include <map>

#include "database/database.h"
#include "database/dictionary.h"
#include "database/named_tables.h"
#include "database/object_access.h"
#include "database/symbol_tables.h"

void registerApplication(OdDbDatabase* database, const OdString& name) {
  const bool hasTable = !database->getRegAppTableId().isNull();  // in files it comes after the layers
  namedObject(*database, NameOf::kRegApp, name, hasTable);
}

static bool startsApplication(const OdResBuf& item) { return item.type == 1001; }

OdResBufList takeApplication(OdResBufList& data, const OdString& application) {
  OdResBufList taken, others;
  bool isTaken = false;
  for (const OdResBuf& item : data) {
    if (startsApplication(item) && (isTaken = equalNoCase(item.text(), application))) taken.clear();
    (isTaken ? taken : others).push_back(item);
  }
  data = std::move(others);
  return taken;
}

OdResBufList takeBetween(OdResBufList& data, const OdResBuf& begin, const OdResBuf& end) {
  OdResBufList taken, others;
  for (auto at = data.begin();;) {
    const auto first = std::find(at, data.end(), begin), last = std::find(first, data.end(), end);
    others.insert(others.end(), at, first);
    if (last == data.end()) break;
    if (taken.empty()) taken.assign(first + 1, last);
    at = last + 1;
  }
  data = std::move(others);
  return taken;
}

OdResBufList dataForOtherClass(OdResBufList data) {
  takeApplication(data, L"ACAD");
  return data;
}

OdResBufList OdDbObject::xData(const OdString& application) const {
  if (!extras_) return {};
  const OdResBufList& all = extras_->xData;
  if (application.empty()) return all;
  const auto begin = std::ranges::find_if(
      all, [&](const OdResBuf& item) { return startsApplication(item) && equalNoCase(item.text(), application); });
  return {begin, begin == all.end() ? begin : std::find_if(begin + 1, all.end(), startsApplication)};
}

OdResult OdDbObject::setXData(const OdResBufList& data) {
  if (data.empty()) return eOk;
  if (!startsApplication(data.front())) return eInvalidInput;
  auto applications =
      database() ? database()->getSymbolTable(database()->getRegAppTableId()) : Opened<OdDbSymbolTable>();
  // Start of each application's data; the last occurrence counts.
  std::map<OdString, const OdResBuf*, LessNoCase> given;
  for (const OdResBuf& item : data) {
    if (!startsApplication(item)) continue;
    if (applications && !applications->has(item.text())) return eKeyNotFound;
    given[item.text()] = &item;
  }
  assertWriteEnabled();
  OdResBufList all;
  const auto add = [&](const OdResBufList& from, const auto& counts) {
    for (auto part = from.begin(); part != from.end();) {
      const auto end = std::find_if(part + 1, from.end(), startsApplication);
      // A name without data only removes the old data.
      if (counts(*part) && end - part > 1) all.insert(all.end(), part, end);
      part = end;
    }
  };
  add(extras().xData, [&](const OdResBuf& old) { return !given.contains(old.text()); });
  add(data, [&](const OdResBuf& item) { return given[item.text()] == &item; });
  extras().xData = std::move(all);
  return eOk;
}

// ---- Extension dictionary ----

namespace {
class DictionaryChange final : public LoggedChange {
 public:
  DictionaryChange(OdDbStub* slot, OdDbObjectId before, OdDbObjectId taken)
      : slot_(slot), other_(before), taken_(taken), owner_(taken ? taken.stub()->owner() : nullptr) {}
  void swap() override {
    std::swap(ObjectAccess::extras(*slot_->object).links.dictionary, other_);
    if (taken_) taken_.stub()->setOwner(std::exchange(owner_, taken_.stub()->owner()));
  }

 private:
  OdDbStub* slot_;
  OdDbObjectId other_, taken_;
  OdDbStub* owner_;  // previous owner of an existing dictionary
};
}  // namespace

OdDbObjectId OdDbObject::extensionDictionary() const {
  return extras_ && extras_->links.dictionary.isResident() ? extras_->links.dictionary : OdDbObjectId();
}

OdResult OdDbObject::createExtensionDictionary() {
  if (!database()) return eNoDatabase;
  if (extensionDictionary()) return eAlreadyInDb;
  auto made = std::make_unique<OdDbDictionary>();
  made->setTreatElementsAsHard(true);
  auto dictionary = database()->addOdDbObject(std::move(made), objectId());
  if (!dictionary) return dictionary.status();
  setExtensionDictionary(dictionary->objectId());
  return eOk;
}

void OdDbObject::setExtensionDictionary(OdDbObjectId id) {
  assertWriteEnabled(std::make_unique<DictionaryChange>(stub_, extras().links.dictionary, id));
  extras().links.dictionary = id;
  if (id && stub_) id.stub()->setOwner(stub_);
}

OdResult OdDbObject::releaseExtensionDictionary() {
  auto dictionary = open<OdDbDictionary>(extensionDictionary(), OdDb::kForWrite);
  if (!dictionary) return eKeyNotFound;
  if (dictionary->numEntries()) return eNotApplicable;
  return dictionary->erase();
}

// ---- Fields: stored by name in the dictionary "ACAD_FIELD" of the extension dictionary ----

static Opened<OdDbDictionary> fields(const OdDbObject& object, OdDb::OpenMode mode) {
  auto dictionary = open<OdDbDictionary>(object.extensionDictionary());
  return dictionary ? dictionary->getAt<OdDbDictionary>(L"ACAD_FIELD", mode) : Opened<OdDbDictionary>();
}

bool OdDbObject::hasFields() const {
  auto all = fields(*this, OdDb::kForRead);
  return all && all->numEntries();
}

OdDbObjectId OdDbObject::getField(const OdString& name) const {
  auto all = fields(*this, OdDb::kForRead);
  return all ? all->getAt(name) : OdDbObjectId();
}

OdResult OdDbObject::setField(const OdString& name, std::unique_ptr<OdDbObject>&& field, OdDbObjectId& id) {
  if (!database()) return eNoDatabase;
  createExtensionDictionary();
  auto dictionary = open<OdDbDictionary>(extensionDictionary(), OdDb::kForWrite);
  auto all = dictionary->getAt<OdDbDictionary>(L"ACAD_FIELD", OdDb::kForWrite);
  if (!all) {
    all = dictionary->setAt(L"ACAD_FIELD", std::make_unique<OdDbDictionary>());
    all->setTreatElementsAsHard(true);
  }
  auto stored = all->setAt(name, std::move(field));
  id = stored ? stored->objectId() : OdDbObjectId();
  return stored.status();
}

OdResult OdDbObject::removeField(const OdString& name) {
  const auto all = fields(*this, OdDb::kForWrite);
  return all ? all->eraseAt(name) : eKeyNotFound;
}
