// Open drawings. The manager exists before anything else asks for it and is never destroyed.
#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "core/text.h"
#include "database/reactors.h"

class InputQueue;
class KvApDocument;
class KvEdInputContextReactor;
class KvEdInputPointMonitor;
class KvEdSSGetFilter;
class OdDbDatabase;
class TransientGraphics;
struct EditorSession;  // prompts, selections and running commands of one document

class KvApDocument {
 public:
  ~KvApDocument();
  OdDbDatabase* database() const { return database_.get(); }
  OdString fileName() const;  // full path; empty for a new drawing
  OdString title() const;     // name shown to users

  InputQueue& input();
  EditorSession& session() { return *session_; }

  TransientGraphics& transients();  // shown over the drawing until they are taken away

  void addInputPointMonitor(KvEdInputPointMonitor* monitor);
  void removeInputPointMonitor(KvEdInputPointMonitor* monitor);
  void addInputContextReactor(KvEdInputContextReactor* reactor);
  void removeInputContextReactor(KvEdInputContextReactor* reactor);

  bool isQuiescent() const;  // no command runs
  bool isLocked() const { return locks_ > 0; }

 private:
  friend class KvApDocManager;
  friend class KvAxDocLock;
  KvApDocument(std::unique_ptr<OdDbDatabase> database, const OdString& title);

  std::unique_ptr<OdDbDatabase> database_;
  OdString title_;
  std::unique_ptr<EditorSession> session_;
  int locks_ = 0;
};

class KvApDocManagerReactor {
 public:
  virtual ~KvApDocManagerReactor() = default;
  virtual void documentCreated(KvApDocument*) {}
  virtual void documentToBeActivated(KvApDocument*) {}
  virtual void documentActivated(KvApDocument*) {}
  virtual void documentToBeDeactivated(KvApDocument*) {}
  virtual void documentToBeDestroyed(KvApDocument*) {}  // the drawing is still there
};

class KvApDocManager {
 public:
  KvApDocument* curDocument() const { return current_; }  // null without a drawing
  const std::vector<std::unique_ptr<KvApDocument>>& documents() const { return documents_; }
  KvApDocument* document(const OdDbDatabase* database) const;

  // Opens a document on the drawing and makes it the current one.
  KvApDocument* open(std::unique_ptr<OdDbDatabase> database, const OdString& title);
  void close(KvApDocument* document);  // what waits in it is cancelled; changes are not saved
  void activate(KvApDocument* document);

  void addReactor(KvApDocManagerReactor* reactor) { reactors_.add(reactor); }
  void removeReactor(KvApDocManagerReactor* reactor) { reactors_.remove(reactor); }

  // Command-line input, run when the document is idle. A blank or line end at the end is Enter.
  void sendStringToExecute(KvApDocument* document, const OdString& text, bool activate = true);
  // Runs between commands, at once when none is running.
  void executeInApplicationContext(std::function<void()> work);
  void runWaitingWork();  // called between commands

 private:
  friend KvApDocManager* kvDocManagerPtr();
  KvApDocManager() = default;
  void makeCurrent(KvApDocument* document);
  void dropClosed();

  std::vector<std::unique_ptr<KvApDocument>> documents_;
  std::vector<std::unique_ptr<KvApDocument>> closing_;  // until their commands have ended
  ReactorList<KvApDocManagerReactor> reactors_;
  std::vector<std::function<void()>> waiting_;  // for the end of the running command
  KvApDocument* current_ = nullptr;
};
KvApDocManager* kvDocManagerPtr();

OdDbDatabase* curDatabase();  // of the current document; null without one

// Locks the document of an object while a palette changes it; commands run locked.
class KvAxDocLock {
 public:
  explicit KvAxDocLock(OdDbObjectId id);
  explicit KvAxDocLock(KvApDocument* document = kvDocManagerPtr()->curDocument());
  KvAxDocLock(const KvAxDocLock&) = delete;
  ~KvAxDocLock();
  OdResult lockStatus() const { return document_ ? eOk : eNoDatabase; }

 private:
  KvApDocument* document_;
};

namespace lmutads {
KvApDocument* findDwgDoc(const OdString& path);  // the open document of that file, or null
}
