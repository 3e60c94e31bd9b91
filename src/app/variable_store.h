// Values that commands remember between their runs: the last radius, the last folder, the state of an option.
// A name is registered once, for the whole program or for each open drawing; a drawing's values go with it.
//
//   auto& store = KvGlobalVarManager::instance();
//   store.registerVar(KvGlobalVarManager::kPerDocument, L"g_KeyDefaultRadiusDoc");
//   double radius = 1;
//   store.getReal(L"g_KeyDefaultRadiusDoc", radius);   // keeps 1 while there is none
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
    kNoValue = 1,              // registered, but nothing was stored (in this drawing)
    kRegisteredBefore = 2,     // with the same mode
    kRegisteredOtherwise = 3,  // the old mode stays
    kUnknownName = 4,
    kOtherType = 5,
    kWrongMode = 6,
  };

  static KvGlobalVarManager& instance();
  static void end();  // with the module

  Result registerVar(Mode mode, const OdString& name);
  Result unregisterVar(const OdString& name);  // with all its values
  Mode getMode(const OdString& name) const;

  // A getter leaves `value` as it is unless the result is kOk.
  Result getValue(const OdString& name, OdResBuf& value) const;
  Result getInt(const OdString& name, int& value) const;
  Result getShort(const OdString& name, int& value) const;
  Result getReal(const OdString& name, double& value) const;
  Result getString(const OdString& name, OdString& value) const;
  Result getPoint(const OdString& name, OdGePoint3d& value) const;
  Result getVector(const OdString& name, OdGeVector3d& value) const;
  Result getIdArray(const OdString& name, OdDbObjectIdArray& value) const;  // names with a value per drawing only

  Result setValue(const OdString& name, const OdResBuf& value);
  Result setInt(const OdString& name, int value) { return setValue(name, {RTLONG, value}); }
  Result setShort(const OdString& name, int value) { return setValue(name, {RTSHORT, int(int16_t(value))}); }
  Result setReal(const OdString& name, double value) { return setValue(name, {RTREAL, value}); }
  Result setString(const OdString& name, const OdString& value) { return setValue(name, {RTSTR, value}); }
  Result setPoint(const OdString& name, const OdGePoint3d& value) { return setValue(name, {RT3DPOINT, value}); }
  Result setVector(const OdString& name, const OdGeVector3d& value) { return setPoint(name, value.asPoint()); }
  Result setIdArray(const OdString& name, const OdDbObjectIdArray& value);

  // An object that lives as long as the drawing (or the module), made when it is first asked for.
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
