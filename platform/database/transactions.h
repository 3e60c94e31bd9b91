// Transactions: groups of changes that are either all kept or all reverted.
//
//   Transaction transaction(database);
//   auto* style = transaction.open<OdDbMlineStyle>(id, OdDb::kForWrite);
//   …
//   transaction.end();      // otherwise the destructor reverts all changes to the drawing since the start
#pragma once
#include "database/open.h"
#include "database/reactors.h"

class OdDbTransactionManager {
 public:
  explicit OdDbTransactionManager(OdDbDatabase* database) : database_(database) {}

  // Transactions can be nested: aborting an inner one only reverts its own changes, ending it merges
  // them into the outer one.
  void startTransaction();
  OdResult endTransaction();
  OdResult abortTransaction();

  // Opens an object until the outermost transaction ends. Reactors are notified then.
  OdResult getObject(OdDbObject*& object, OdDbObjectId id, OdDb::OpenMode mode, int options = kPlainOpen);

  void addReactor(OdTransactionReactor* reactor) { reactors_.add(reactor); }
  void removeReactor(OdTransactionReactor* reactor) { reactors_.remove(reactor); }

 private:
  struct Running {
    size_t start;  // position in the change log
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
  void abort();  // no effect after end()

 private:
  OdDbTransactionManager* manager_;
};
