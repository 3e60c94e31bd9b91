/*
 * Keeps the list of open drawings, decides which is current and tells reactors about each change.
 * makeCurrent is the single place that sets the current document, and it sets the working database
 * with it. Closing takes a document off the list at once but destroys it only when its session is
 * no longer busy. Work that must not run inside a command waits in a queue until runWaitingWork is
 * called between commands.
 */
#include "editor/document.h"

#include "core/path.h"
#include "database/database.h"
#include "editor/command_stack.h"
#include "editor/new_drawing.h"
#include "editor/session.h"

void (*openNewDrawing)(std::unique_ptr<OdDbDatabase>) = nullptr;

KvApDocument::KvApDocument(std::unique_ptr<OdDbDatabase> database, const OdString& title)
    : database_(std::move(database)), title_(title), session_(std::make_unique<EditorSession>()) {
  session_->document = this;
}
// Defined here because unique_ptr needs the complete EditorSession to delete it. Members are
// destroyed in reverse order, so the session goes while its database still exists.
KvApDocument::~KvApDocument() = default;

OdString KvApDocument::fileName() const { return database_->getFilename(); }
OdString KvApDocument::title() const {
  const OdString file = fileName();
  // The leading :: selects the free function that shortens a path; the member of the same name
  // takes no argument.
  return file.empty() ? title_ : ::fileName(file);
}
InputQueue& KvApDocument::input() { return session_->input; }
TransientGraphics& KvApDocument::transients() { return session_->transients; }
bool KvApDocument::isQuiescent() const { return session_->running.empty(); }

void KvApDocument::addInputPointMonitor(KvEdInputPointMonitor* monitor) { session_->monitors.add(monitor); }
void KvApDocument::removeInputPointMonitor(KvEdInputPointMonitor* monitor) { session_->monitors.remove(monitor); }
void KvApDocument::addInputContextReactor(KvEdInputContextReactor* reactor) { session_->inputReactors.add(reactor); }
void KvApDocument::removeInputContextReactor(KvEdInputContextReactor* reactor) {
  session_->inputReactors.remove(reactor);
}

// Never destroyed, since statics of other modules use it at program exit.
KvApDocManager* kvDocManagerPtr() {
  static KvApDocManager* const manager = new KvApDocManager;
  return manager;
}

KvApDocument* KvApDocManager::document(const OdDbDatabase* database) const {
  for (const auto& document : documents_) {
    if (document->database() == database) return document.get();
  }
  return nullptr;
}

KvApDocument* KvApDocManager::open(std::unique_ptr<OdDbDatabase> database, const OdString& title) {
  // Uses new because the constructor is private and make_unique can't reach it.
  documents_.push_back(std::unique_ptr<KvApDocument>(new KvApDocument(std::move(database), title)));
  KvApDocument* document = documents_.back().get();
  if (KvApDocument* old = current_) {
    reactors_.notify([&](KvApDocManagerReactor& r) { r.documentToBeDeactivated(old); });
    // Pasted input goes along to the new document, so the rest of a paste continues there after a
    // command in it has switched drawings.
    document->input().takePasted(old->input());
  }
  makeCurrent(document);  // before the notifications, since reactors initialize the current document
  reactors_.notify([&](KvApDocManagerReactor& r) { r.documentCreated(document); });
  reactors_.notify([&](KvApDocManagerReactor& r) { r.documentToBeActivated(document); });
  reactors_.notify([&](KvApDocManagerReactor& r) { r.documentActivated(document); });
  return document;
}

// Sends no notifications, which lets close() switch documents briefly without reactors seeing an
// activation.
void KvApDocManager::makeCurrent(KvApDocument* document) {
  current_ = document;
  setWorkingDatabase(document ? document->database() : nullptr);
}

void KvApDocManager::activate(KvApDocument* document) {
  if (document == current_) return;
  if (KvApDocument* old = current_) {
    reactors_.notify([&](KvApDocManagerReactor& r) { r.documentToBeDeactivated(old); });
    if (document) document->input().takePasted(old->input());
  }
  // With no document to activate, reactors hear only of the deactivation.
  if (!document) return makeCurrent(nullptr);
  // Unlike in open(), the old document is still current during this notification.
  reactors_.notify([&](KvApDocManagerReactor& r) { r.documentToBeActivated(document); });
  makeCurrent(document);
  reactors_.notify([&](KvApDocManagerReactor& r) { r.documentActivated(document); });
}

void KvApDocManager::close(KvApDocument* document) {
  auto at = std::find_if(documents_.begin(), documents_.end(), [&](const auto& d) { return d.get() == document; });
  if (at == documents_.end()) return;
  // A running command can't be stopped from here; it is only asked to cancel.
  document->session().cancelRequested = !document->isQuiescent();
  KvApDocument* front = current_;
  // Reactors find the closing document current while they are told of its end, even if another one
  // is in front. That one is put back afterwards.
  makeCurrent(document);
  reactors_.notify([&](KvApDocManagerReactor& r) { r.documentToBeDestroyed(document); });
  makeCurrent(front);
  if (document == current_) {
    // activate the adjacent document
    KvApDocument* next = documents_.size() < 2 ? nullptr : at == documents_.begin() ? at[1].get() : at[-1].get();
    // Of A, B and C, closing A activates B, and closing C also activates B. For the only document,
    // next is null and none stays current.
    activate(next);
  }
  // Searched again because reactors called by activate() may have opened or closed documents,
  // which invalidates the iterator.
  at = std::find_if(documents_.begin(), documents_.end(), [&](const auto& d) { return d.get() == document; });
  closing_.push_back(std::move(*at));
  documents_.erase(at);
  dropClosed();
}

// A busy session is still in use by functions further up the call stack, so deleting it now would
// leave them with dangling references. Such documents stay until a later call from close() or
// runWaitingWork().
void KvApDocManager::dropClosed() {
  std::erase_if(closing_, [](const auto& document) { return !document->session().isBusy(); });
}

void KvApDocManager::sendStringToExecute(KvApDocument* document, const OdString& text, bool activateIt) {
  if (!document) return;
  if (activateIt) activate(document);
  document->input().type(text);
}

void KvApDocManager::executeInApplicationContext(std::function<void()> work) {
  if (!current_ || current_->isQuiescent()) return work();
  waiting_.push_back(std::move(work));
}

void KvApDocManager::runWaitingWork() {
  dropClosed();
  // The queue is emptied before the loop, so work that queues more work doesn't alter the vector
  // being iterated. The additions run next time.
  for (const auto& work : std::exchange(waiting_, {})) work();
}

OdDbDatabase* curDatabase() {
  KvApDocument* document = kvDocManagerPtr()->curDocument();
  return document ? document->database() : nullptr;
}

// A database without a document gives a null pointer: nothing is locked, and lockStatus returns
// eNoDatabase.
KvAxDocLock::KvAxDocLock(OdDbObjectId id) : KvAxDocLock(kvDocManagerPtr()->document(id.database())) {}
KvAxDocLock::KvAxDocLock(KvApDocument* document) : document_(document) {
  // A counter rather than a flag, so an inner lock that ends doesn't release the outer one.
  if (document_) ++document_->locks_;
}
KvAxDocLock::~KvAxDocLock() {
  if (document_) --document_->locks_;
}

KvApDocument* lmutads::findDwgDoc(const OdString& path) {
  for (const auto& document : kvDocManagerPtr()->documents()) {
    // Drawings that were never saved have an empty name and can't match a path.
    if (!document->fileName().empty() && isSamePath(document->fileName(), path)) return document.get();
  }
  return nullptr;
}
