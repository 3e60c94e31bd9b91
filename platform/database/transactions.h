// Changes that can be taken back as a whole.
//
//   Transaction transaction(database);
//   auto* style = transaction.open<OdDbMlineStyle>(id, OdDb::kForWrite);
//   …
//   transaction.end();      // without it everything since the start is taken back, by whatever route it was changed
#pragma once
#include "database/open.h"
#include "database/reactors.h"

class OdDbTransactionManager {
 public:
  explicit OdDbTransactionManager(OdDbDatabase* database) : database_(database) {}

  // They nest: an inner abort takes back the inner part only, an inner end hands it to the outer one.
  void startTransaction();
  OdResult endTransaction();
  OdResult abortTransaction();

  // Open until the outermost transaction ends; the reactors hear of the changes then.
  OdResult getObject(OdDbObject*& object, OdDbObjectId id, OdDb::OpenMode mode, int options = kPlainOpen);

  void addReactor(OdTransactionReactor* reactor) { reactors_.add(reactor); }
  void removeReactor(OdTransactionReactor* reactor) { reactors_.remove(reactor); }

 private:
  struct Running {
    size_t start;  // in the change log
    std::vector<OpenedObject> objects;
  };

  OdDbDatabase* database_;
  std::vector<Running> open_;
  ReactorList<OdTransactionReactor> reactors_;
};

class Transaction {
 public:
  explicit Transaction(OdDbDatabase* database);
  ~Transaction() { abort(); }
  Transaction(const Transaction&) = delete;

  template <class T>
  T* open(OdDbObjectId id, OdDb::OpenMode mode = OdDb::kForRead) {
    OdDbObject* object = nullptr;
    return manager_ && !manager_->getObject(object, id, mode) ? T::cast(object) : nullptr;
  }
  void end();
  void abort();  // harmless after the end

 private:
  OdDbTransactionManager* manager_;
};
