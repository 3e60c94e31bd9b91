#include "app/variable_store.h"

#include "app/module_part.h"

namespace {
KvGlobalVarManager* theStore = nullptr;
ThreadLock creating;
}  // namespace

KvGlobalVarManager& KvGlobalVarManager::instance() {
  const std::scoped_lock lock(creating);
  if (!theStore) theStore = new KvGlobalVarManager;
  return *theStore;
}

void KvGlobalVarManager::end() {
  const std::scoped_lock lock(creating);
  delete std::exchange(theStore, nullptr);
}

KvGlobalVarManager::KvGlobalVarManager() { kvDocManagerPtr()->addReactor(this); }
KvGlobalVarManager::~KvGlobalVarManager() { kvDocManagerPtr()->removeReactor(this); }
KvApDocument* KvGlobalVarManager::currentDocument() { return kvDocManagerPtr()->curDocument(); }

KvGlobalVarManager::Result KvGlobalVarManager::registerVar(Mode mode, const OdString& name) {
  const std::scoped_lock lock(mutex_);
  Mode& registered = registrations_[name];
  if (registered != kNotRegistered) return registered == mode ? kRegisteredBefore : kRegisteredOtherwise;
  registered = mode;
  return kOk;
}

KvGlobalVarManager::Result KvGlobalVarManager::unregisterVar(const OdString& name) {
  const std::scoped_lock lock(mutex_);
  if (getMode(name) == kNotRegistered) return kUnknownName;
  sessionValues_.erase(name);
  sessionObjects_.erase(name);
  for (auto& [document, kept] : documents_) {
    kept.values.erase(name);
    kept.idArrays.erase(name);
    kept.objects.erase(name);
  }
  registrations_.erase(name);
  return kOk;
}

KvGlobalVarManager::Mode KvGlobalVarManager::getMode(const OdString& name) const {
  const std::scoped_lock lock(mutex_);
  auto at = registrations_.find(name);
  return at == registrations_.end() ? kNotRegistered : at->second;
}

KvGlobalVarManager::Result KvGlobalVarManager::getValue(const OdString& name, OdResBuf& value) const {
  const std::scoped_lock lock(mutex_);
  const Mode mode = getMode(name);
  if (mode == kNotRegistered) return kUnknownName;
  const std::map<OdString, OdResBuf>* values = &sessionValues_;
  if (mode == kPerDocument) {
    auto document = documents_.find(currentDocument());
    if (document == documents_.end()) return kNoValue;
    values = &document->second.values;
  }
  auto at = values->find(name);
  if (at == values->end()) return kNoValue;
  value = at->second;
  return kOk;
}

KvGlobalVarManager::Result KvGlobalVarManager::setValue(const OdString& name, const OdResBuf& value) {
  const std::scoped_lock lock(mutex_);
  const Mode mode = getMode(name);
  if (mode == kNotRegistered) return kUnknownName;
  (mode == kPerDocument ? documents_[currentDocument()].values : sessionValues_)[name] = value;
  return kOk;
}

template <class T>
KvGlobalVarManager::Result KvGlobalVarManager::get(const OdString& name, int type, T& value) const {
  OdResBuf stored;
  if (Result result = getValue(name, stored)) return result;
  const T* held = std::get_if<T>(&stored.value);
  if (stored.type != type || !held) return kOtherType;
  value = *held;
  return kOk;
}

KvGlobalVarManager::Result KvGlobalVarManager::getInt(const OdString& name, int& value) const {
  OdResBuf stored;
  if (Result result = getValue(name, stored)) return result;
  if (stored.type != RTLONG && stored.type != RTSHORT) return kOtherType;
  value = int(stored.integer());
  return kOk;
}

KvGlobalVarManager::Result KvGlobalVarManager::getLong(const OdString& name, int64_t& value) const {
  return get(name, RTLONG, value);
}

KvGlobalVarManager::Result KvGlobalVarManager::getShort(const OdString& name, int& value) const {
  int64_t stored = 0;
  if (Result result = get(name, RTSHORT, stored)) return result;
  value = int(stored);
  return kOk;
}

KvGlobalVarManager::Result KvGlobalVarManager::getReal(const OdString& name, double& value) const {
  return get(name, RTREAL, value);
}
KvGlobalVarManager::Result KvGlobalVarManager::getString(const OdString& name, OdString& value) const {
  return get(name, RTSTR, value);
}
KvGlobalVarManager::Result KvGlobalVarManager::getPoint(const OdString& name, OdGePoint3d& value) const {
  return get(name, RT3DPOINT, value);
}
KvGlobalVarManager::Result KvGlobalVarManager::getVector(const OdString& name, OdGeVector3d& value) const {
  OdGePoint3d point;
  if (Result result = getPoint(name, point)) return result;
  value = point.asVector();
  return kOk;
}

KvGlobalVarManager::Result KvGlobalVarManager::getPoint2d(const OdString& name, OdGePoint2d& value) const {
  OdGePoint3d point;
  if (Result result = getPoint(name, point)) return result;
  value = point.convert2d();
  return kOk;
}
KvGlobalVarManager::Result KvGlobalVarManager::getVector2d(const OdString& name, OdGeVector2d& value) const {
  OdGePoint2d point;
  if (Result result = getPoint2d(name, point)) return result;
  value = point.asVector();
  return kOk;
}
KvGlobalVarManager::Result KvGlobalVarManager::getEntityName(const OdString& name, ads_name& value) const {
  return get(name, RTENAME, value);
}
KvGlobalVarManager::Result KvGlobalVarManager::getBinary(const OdString& name, std::vector<uint8_t>& value) const {
  return get(name, RTBINARY, value);
}

KvGlobalVarManager::Result KvGlobalVarManager::getIdArray(const OdString& name, OdDbObjectIdArray& value) const {
  const std::scoped_lock lock(mutex_);
  const Mode mode = getMode(name);
  if (mode != kPerDocument) return mode == kNotRegistered ? kUnknownName : kWrongMode;
  auto document = documents_.find(currentDocument());
  if (document == documents_.end()) return kNoValue;
  auto at = document->second.idArrays.find(name);
  if (at == document->second.idArrays.end()) return kNoValue;
  value = at->second;
  return kOk;
}

KvGlobalVarManager::Result KvGlobalVarManager::setIdArray(const OdString& name, const OdDbObjectIdArray& value) {
  const std::scoped_lock lock(mutex_);
  const Mode mode = getMode(name);
  if (mode != kPerDocument) return mode == kNotRegistered ? kUnknownName : kWrongMode;
  documents_[currentDocument()].idArrays[name] = value;
  return kOk;
}

void KvGlobalVarManager::documentToBeDestroyed(KvApDocument* document) {
  const std::scoped_lock lock(mutex_);
  const auto ended = documents_.extract(document);  // extract first, since destructors of the objects may use the store
}

namespace {
class SharedVariables final : public ModulePart {
 public:
  ~SharedVariables() override { KvGlobalVarManager::end(); }
};
REGISTER_PART(SharedVariables);
}  // namespace
