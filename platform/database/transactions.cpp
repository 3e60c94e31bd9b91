#include "database/transactions.h"

#include "database/drawing_state.h"

void OdDbTransactionManager::startTransaction() { open_.push_back({database_->state().log.startTransaction(), {}}); }

OdResult OdDbTransactionManager::endTransaction() {
  if (open_.empty()) return eNotApplicable;
  Running ended = std::move(open_.back());
  open_.pop_back();
  if (!open_.empty()) {
    for (OpenedObject& object : ended.objects) open_.back().objects.push_back(std::move(object));
  }
  ended.objects.clear();  // closed here, so that changes by reactors belong to the transaction
  database_->state().log.endTransaction();
  return eOk;
}

OdResult OdDbTransactionManager::abortTransaction() {
  if (open_.empty()) return eNotApplicable;
  Running aborted = std::move(open_.back());
  open_.pop_back();
  database_->state().log.abortTransaction(aborted.start);
  reactors_.notify([&](OdTransactionReactor& reactor) { reactor.transactionAborted(database_); });
  return eOk;
}

OdResult OdDbTransactionManager::getObject(OdDbObject*& object, OdDbObjectId id, OdDb::OpenMode mode, int options) {
  object = nullptr;
  if (open_.empty()) return eNotApplicable;
  OpenedObject opened(id, mode, options);
  if (!opened.object()) return opened.status();
  object = opened.object();
  open_.back().objects.push_back(std::move(opened));
  return eOk;
}

Transaction::Transaction(OdDbDatabase* database) : manager_(database ? database->transactionManager() : nullptr) {
  if (manager_) manager_->startTransaction();
}

void Transaction::end() {
  if (manager_) std::exchange(manager_, nullptr)->endTransaction();
}

void Transaction::abort() {
  if (manager_) std::exchange(manager_, nullptr)->abortTransaction();
}
