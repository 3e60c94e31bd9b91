// Open drawings and the document manager, a singleton.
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
struct EditorSession;  // state of a document's prompts, selection and running commands

class KvApDocument {
 public:
  ~KvApDocument();
  OdDbDatabase* database() const { return database_.get(); }
  OdString fileName() const;  // full path; empty if never saved
  OdString title() const;     // display name

  InputQueue& input();
  EditorSession& session() { return *session_; }

  TransientGraphics& transients();  // temporary graphics shown over the drawing

  void addInputPointMonitor(KvEdInputPointMonitor* monitor);
  void removeInputPointMonitor(KvEdInputPointMonitor* monitor);
  void addInputContextReactor(KvEdInputContextReactor* reactor);
  void removeInputContextReactor(KvEdInputContextReactor* reactor);

  bool isQuiescent() const;  // true if no command is running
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
  virtual void documentToBeDestroyed(KvApDocument*) {}  // the drawing still exists
};

class KvApDocManager {
 public:
  KvApDocument* curDocument() const { return current_; }  // null if no drawing is open
  const std::vector<std::unique_ptr<KvApDocument>>& documents() const { return documents_; }
  KvApDocument* document(const OdDbDatabase* database) const;

  // Creates a document for the drawing and makes it current.
  KvApDocument* open(std::unique_ptr<OdDbDatabase> database, const OdString& title);
  void close(KvApDocument* document);  // cancels running commands; doesn't save changes
  void activate(KvApDocument* document);

  void addReactor(KvApDocManagerReactor* reactor) { reactors_.add(reactor); }
  void removeReactor(KvApDocManagerReactor* reactor) { reactors_.remove(reactor); }

  // Queues command-line input for when the document is idle. A trailing space or line break is Enter.
  void sendStringToExecute(KvApDocument* document, const OdString& text, bool activate = true);
  // Runs work between commands: at once if no command is running, else later.
  void executeInApplicationContext(std::function<void()> work);
  void runWaitingWork();  // called between commands

 private:
  friend KvApDocManager* kvDocManagerPtr();
  KvApDocManager() = default;
  void makeCurrent(KvApDocument* document);
  void dropClosed();

  std::vector<std::unique_ptr<KvApDocument>> documents_;
  std::vector<std::unique_ptr<KvApDocument>> closing_;  // closed documents, kept until their commands have returned
  ReactorList<KvApDocManagerReactor> reactors_;
  std::vector<std::function<void()>> waiting_;  // queued until the running command has ended
  KvApDocument* current_ = nullptr;
};
KvApDocManager* kvDocManagerPtr();

OdDbDatabase* curDatabase();  // drawing of the current document, or null

// Locks the document while a palette changes it. Commands lock their document automatically.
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
KvApDocument* findDwgDoc(const OdString& path);  // the open document of this file, or null
}
