// Observer interfaces for changes to an object, a drawing or the editor.
#pragma once
#include <algorithm>
#include <vector>

#include "core/text.h"
#include "database/id.h"

// List of observers that may change during a notification: removed ones are skipped, added ones wait
// for the next notification.
template <class T>
class ReactorList {
 public:
  void add(T* reactor) {
    if (reactor && !has(reactor)) reactors_.push_back(reactor);
  }
  void remove(T* reactor) { std::erase(reactors_, reactor); }
  bool has(const T* reactor) const { return std::find(reactors_.begin(), reactors_.end(), reactor) != reactors_.end(); }
  bool isEmpty() const { return reactors_.empty(); }
  const std::vector<T*>& all() const { return reactors_; }

  template <class Call>
  void notify(Call&& call) const {
    for (T* reactor : std::vector<T*>(reactors_)) {
      if (has(reactor)) call(*reactor);
    }
  }

 private:
  std::vector<T*> reactors_;
};

// Observes one object while it is in memory. See OdDbObject::addReactor.
class OdDbObjectReactor {
 public:
  virtual ~OdDbObjectReactor() = default;
  virtual void openedForModify(const OdDbObject*) {}  // once per open, before the first change
  virtual void modified(const OdDbObject*) {}         // when the last writer closes the object, if anything has changed
  virtual void erased(const OdDbObject*, bool /*erasing*/) {}
  virtual void goodbye(const OdDbObject*) {}  // the object is deleted from memory
};

// Observes a drawing. Undoing and redoing the creation of an object are reported as
// objectUnAppended and objectReAppended.
class OdDbDatabaseReactor {
 public:
  virtual ~OdDbDatabaseReactor() = default;
  virtual void objectAppended(const OdDbDatabase*, const OdDbObject*) {}
  virtual void objectUnAppended(const OdDbDatabase*, const OdDbObject*) {}
  virtual void objectReAppended(const OdDbDatabase*, const OdDbObject*) {}
  virtual void objectWillChange(const OdDbDatabase*, const OdDbObject*) {}  // once per open; not called by undo
  virtual void objectModified(const OdDbDatabase*, const OdDbObject*) {}
  virtual void objectErased(const OdDbDatabase*, const OdDbObject*, bool /*erased*/) {}
  virtual void headerSysVarWillChange(const OdDbDatabase*, const OdString& /*name*/) {}
  virtual void headerSysVarChanged(const OdDbDatabase*, const OdString& /*name*/) {}
  // Undo steps.
  virtual void stepBegins(const OdDbDatabase*) {}
  virtual void stepEnded(const OdDbDatabase*) {}
  virtual void goodbye(const OdDbDatabase*) {}
};

class OdTransactionReactor {
 public:
  virtual ~OdTransactionReactor() = default;
  virtual void transactionAborted(const OdDbDatabase*) {}
};

class OdRxEventReactor {
 public:
  virtual ~OdRxEventReactor() = default;
  virtual void saveComplete(OdDbDatabase*, const OdString& /*actualName*/) {}
};

class OdEditorReactor : public OdRxEventReactor {
 public:
  // Command names are the global, untranslated ones.
  virtual void commandWillStart(const OdString&) {}
  virtual void commandEnded(const OdString&) {}
  virtual void commandCancelled(const OdString&) {}
  virtual void commandFailed(const OdString&) {}
  virtual void lispWillStart(const OdString& /*firstLine*/) {}
  virtual void lispEnded() {}
  virtual void lispCancelled() {}
  virtual void modelessOperationWillStart(const OdString& /*context*/) {}
  virtual void modelessOperationEnded(const OdString& /*context*/) {}
  virtual void sysVarWillChange(const OdString& /*name*/) {}  // names in upper case
  virtual void sysVarChanged(const OdString& /*name*/, bool /*ok*/) {}
  virtual void pickfirstModified() {}
};

class OdEditor {
 public:
  void addReactor(OdEditorReactor* reactor) { reactors_.add(reactor); }
  void removeReactor(OdEditorReactor* reactor) { reactors_.remove(reactor); }
  template <class Call>
  void notify(Call&& call) const {  // odedEditor()->notify([&](OdEditorReactor& r) { r.commandEnded(name); });
    reactors_.notify(call);
  }

 private:
  ReactorList<OdEditorReactor> reactors_;
};
OdEditor* odedEditor();
