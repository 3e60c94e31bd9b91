// Undo and redo for the automatic numbers of AREATABLE: removing a numbered text resets the next number.
#include <map>
#include <set>

#include "app/module_part.h"
#include "database/database.h"
#include "database/object.h"
#include "database/reactors.h"
#include "inquiry/area_table_settings.h"

namespace {

class AreaNumbers final : public ModulePart, OdDbDatabaseReactor {
 public:
  AreaNumbers() { instance = this; }
  ~AreaNumbers() override {
    instance = nullptr;
    for (OdDbDatabase* drawing : drawings_) drawing->removeReactor(this);
  }
  static inline AreaNumbers* instance = nullptr;

  void note(OdDbObjectId text, const OdString& number, const OdString& next) {
    if (drawings_.insert(text.database()).second) text.database()->addReactor(this);
    given_[text] = {number, next};
  }

 private:
  struct Given {
    OdString number, next;
  };
  // Does nothing if the user has changed the next number since.
  void change(const OdDbObject* object, OdString Given::*from, OdString Given::*to) {
    const auto found = given_.find(object->objectId());
    if (found != given_.end() && areaTableSettings().number == found->second.*from)
      areaTableSettings().number = found->second.*to;
  }
  void objectUnAppended(const OdDbDatabase*, const OdDbObject* object) override {
    change(object, &Given::next, &Given::number);
  }
  void objectReAppended(const OdDbDatabase*, const OdDbObject* object) override {
    change(object, &Given::number, &Given::next);
  }
  void goodbye(const OdDbDatabase* drawing) override {
    std::erase_if(given_, [&](const auto& one) { return one.first.database() == drawing; });
    drawings_.erase(const_cast<OdDbDatabase*>(drawing));
  }

  std::map<OdDbObjectId, Given> given_;  // by text object
  std::set<OdDbDatabase*> drawings_;
};

REGISTER_PART(AreaNumbers);

}  // namespace

void noteAreaNumber(OdDbObjectId text, const OdString& number, const OdString& next) {
  if (AreaNumbers::instance && text) AreaNumbers::instance->note(text, number, next);
}
