// The storage of remembered.h, which commands use: values that last until the program ends, by name. Each name is
// registered either for the whole program or per drawing; values per drawing are deleted when it is closed.
//
//   auto& store = KvGlobalVarManager::instance();
//   store.registerVar(KvGlobalVarManager::kPerDocument, L"g_KeyDefaultRadiusDoc");
//   double radius = 1;
//   store.getReal(L"g_KeyDefaultRadiusDoc", radius);   // remains 1 if there is no value
#pragma once
#include <any>
#include <map>

#include "core/resbuf.h"
#include "core/thread_lock.h"
#include "database/id.h"
#include "editor/document.h"

class KvGlobalVarManager final : public KvApDocManagerReactor {
 public:
  enum Mode { kNotRegistered = 0, kPerProcess = 1, kPerDocument = 2 };
  enum Result {
    kOk = 0,
    kNoValue = 1,              // registered, but no value was stored (in this drawing)
    kRegisteredBefore = 2,     // already registered with the same mode
    kRegisteredOtherwise = 3,  // already registered with the other mode, which stays
    kUnknownName = 4,
    kOtherType = 5,
    kWrongMode = 6,
  };

  static KvGlobalVarManager& instance();
  static void end();  // called when the module is unloaded

  Result registerVar(Mode mode, const OdString& name);
  Result unregisterVar(const OdString& name);  // also deletes its values
  Mode getMode(const OdString& name) const;

  // Getters leave `value` unchanged unless they return kOk.
  Result getValue(const OdString& name, OdResBuf& value) const;
  Result getInt(const OdString& name, int& value) const;
  Result getLong(const OdString& name, int64_t& value) const;
  Result getShort(const OdString& name, int& value) const;
  Result getReal(const OdString& name, double& value) const;
  Result getString(const OdString& name, OdString& value) const;
  Result getPoint(const OdString& name, OdGePoint3d& value) const;
  Result getVector(const OdString& name, OdGeVector3d& value) const;
  Result getPoint2d(const OdString& name, OdGePoint2d& value) const;
  Result getVector2d(const OdString& name, OdGeVector2d& value) const;
  Result getEntityName(const OdString& name, ads_name& value) const;
  Result getBinary(const OdString& name, std::vector<uint8_t>& value) const;
  Result getIdArray(const OdString& name, OdDbObjectIdArray& value) const;  // only for names registered per document

  Result setValue(const OdString& name, const OdResBuf& value);
  Result setInt(const OdString& name, int value) { return setValue(name, {RTLONG, value}); }
  Result setLong(const OdString& name, int64_t value) { return setValue(name, {RTLONG, value}); }
  Result setShort(const OdString& name, int value) { return setValue(name, {RTSHORT, int(int16_t(value))}); }
  Result setReal(const OdString& name, double value) { return setValue(name, {RTREAL, value}); }
  Result setString(const OdString& name, const OdString& value) { return setValue(name, {RTSTR, value}); }
  Result setPoint(const OdString& name, const OdGePoint3d& value) { return setValue(name, {RT3DPOINT, value}); }
  Result setVector(const OdString& name, const OdGeVector3d& value) { return setPoint(name, value.asPoint()); }
  Result setPoint2d(const OdString& name, const OdGePoint2d& value) { return setPoint(name, {value.x, value.y, 0}); }
  Result setVector2d(const OdString& name, const OdGeVector2d& value) { return setPoint(name, {value.x, value.y, 0}); }
  Result setEntityName(const OdString& name, const ads_name& value) { return setValue(name, {RTENAME, value}); }
  Result setBinary(const OdString& name, const std::vector<uint8_t>& value) {
    return setValue(name, {RTBINARY, value});
  }
  Result setIdArray(const OdString& name, const OdDbObjectIdArray& value);

  // Returns an object that exists as long as the drawing (or the module); created on first use.
  template <class T>
  T& getOrCreateObject(Mode mode, const OdString& name) {
    registerVar(mode, name);
    const std::scoped_lock lock(mutex_);
    std::any& object = (mode == kPerDocument ? documents_[currentDocument()].objects : sessionObjects_)[name];
    if (!object.has_value()) object = std::make_shared<T>();
    return *std::any_cast<std::shared_ptr<T>&>(object);
  }

  void documentToBeDestroyed(KvApDocument* document) override;

 private:
  struct DocumentValues {
    std::map<OdString, OdResBuf> values;
    std::map<OdString, OdDbObjectIdArray> idArrays;
    std::map<OdString, std::any> objects;
  };
  KvGlobalVarManager();
  ~KvGlobalVarManager() override;
  static KvApDocument* currentDocument();
  template <class T>
  Result get(const OdString& name, int type, T& value) const;

  mutable ThreadLock<std::recursive_mutex> mutex_;
  std::map<OdString, Mode> registrations_;
  std::map<OdString, OdResBuf> sessionValues_;
  std::map<OdString, std::any> sessionObjects_;
  std::map<KvApDocument*, DocumentValues> documents_;
};
