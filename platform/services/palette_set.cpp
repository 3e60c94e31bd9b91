#include "services/palette_set.h"

#include <chrono>

#include "database/database.h"
#include "database/reactors.h"
#include "editor/document.h"
#include "windows/main_window.h"
#include "windows/message_loop.h"
#include "windows/window.h"

static CKvRxPaletteSetManager* manager = nullptr;

// Forwards all notifications to the followers and schedules their updates.
class CKvRxPaletteSetManager::Reactors final : OdEditorReactor, KvApDocManagerReactor, OdDbDatabaseReactor {
 public:
  explicit Reactors(const std::vector<CKvRxObjectSet*>& followers) : followers_(followers) {
    odedEditor()->addReactor(this);
    kvDocManagerPtr()->addReactor(this);
    for (const auto& document : kvDocManagerPtr()->documents()) document->database()->addReactor(this);
  }
  ~Reactors() override {
    for (const auto& document : kvDocManagerPtr()->documents()) document->database()->removeReactor(this);
    kvDocManagerPtr()->removeReactor(this);
    odedEditor()->removeReactor(this);
  }

  // Updates run when the program is idle, never within a notification. While a command runs, they wait for its end.
  void updateSoon() {
    if (std::exchange(waiting_, true)) return;
    runLater([] {
      if (manager) manager->reactors_->update();
    });
  }

 private:
  void update() {
    waiting_ = false;
    const KvApDocument* document = kvDocManagerPtr()->curDocument();
    if (document && !document->isQuiescent()) return;
    // No iterator: an update may show another palette.
    for (size_t i = 0; i < followers_.size(); ++i) followers_[i]->processPendingUpdates();
  }
  template <class Call>
  void notifyAll(Call call) {
    for (size_t i = 0; i < followers_.size(); ++i) call(*followers_[i]);
    updateSoon();
  }

  void commandEnded(const OdString&) override { updateSoon(); }
  void commandCancelled(const OdString&) override { updateSoon(); }
  void commandFailed(const OdString&) override { updateSoon(); }
  void sysVarChanged(const OdString& name, bool done) override {
    notifyAll([&](CKvRxObjectSet& f) { f.sysVarChanged(name, done); });
  }
  void pickfirstModified() override {
    notifyAll([](CKvRxObjectSet& f) { f.pickfirstModified(); });
  }

  void objectModified(const OdDbDatabase* drawing, const OdDbObject* object) override {
    notifyAll([&](CKvRxObjectSet& f) { f.objectModified(drawing, object); });
  }
  void objectErased(const OdDbDatabase* drawing, const OdDbObject* object, bool erased) override {
    notifyAll([&](CKvRxObjectSet& f) { f.objectErased(drawing, object, erased); });
  }
  void objectAppended(const OdDbDatabase* drawing, const OdDbObject* object) override {
    notifyAll([&](CKvRxObjectSet& f) { f.objectAppended(drawing, object); });
  }
  void objectUnAppended(const OdDbDatabase* drawing, const OdDbObject* object) override {
    notifyAll([&](CKvRxObjectSet& f) { f.objectUnAppended(drawing, object); });
  }
  void objectReAppended(const OdDbDatabase* drawing, const OdDbObject* object) override {
    notifyAll([&](CKvRxObjectSet& f) { f.objectReAppended(drawing, object); });
  }

  void documentCreated(KvApDocument* document) override { document->database()->addReactor(this); }
  void documentActivated(KvApDocument* document) override {
    notifyAll([&](CKvRxObjectSet& f) { f.documentActivated(document); });
  }
  void documentToBeDeactivated(KvApDocument* document) override {
    notifyAll([&](CKvRxObjectSet& f) { f.documentToBeDeactivated(document); });
  }
  void documentToBeDestroyed(KvApDocument* document) override {
    document->database()->removeReactor(this);
    notifyAll([&](CKvRxObjectSet& f) { f.documentDestroyed(document->fileName()); });
  }

  const std::vector<CKvRxObjectSet*>& followers_;
  bool waiting_ = false;
};

CKvRxPaletteSetManager::CKvRxPaletteSetManager() : reactors_(std::make_unique<Reactors>(followers_)) { manager = this; }

CKvRxPaletteSetManager::~CKvRxPaletteSetManager() {
  manager = nullptr;
  reactors_.reset();
  for (CKvRxPaletteSet* palette : palettes_) palette->DestroyWindow();
}

CKvRxPaletteSetManager* CKvRxPaletteSetManager::instancePtr() { return manager; }

CKvRxPaletteSet* CKvRxPaletteSetManager::Append(std::unique_ptr<CKvRxPaletteSet> palette, int id, const OdString& name,
                                                Text title) {
  CKvRxPaletteSet* added = palette.get();
  added->name_ = name;
  added->title_ = title;
  added->id_ = id;
  palettes_.push_back(added);
  all_.push_back(std::move(palette));
  return added;
}

void CKvRxPaletteSetManager::Append(std::unique_ptr<CKvRxObjectSet> objects) {
  followers_.push_back(objects.get());
  all_.push_back(std::move(objects));
}

CKvRxPaletteSet* CKvRxPaletteSetManager::find(const OdString& name) const {
  for (CKvRxPaletteSet* palette : palettes_) {
    if (equalNoCase(palette->name(), name)) return palette->makeWindow() ? palette : nullptr;
  }
  return nullptr;
}

void CKvRxPaletteSetManager::Refurbish() { reactors_->updateSoon(); }

bool CKvRxPaletteSet::makeWindow() {
  if (m_hWnd) return true;
  if (!Create(L"Palette", title_, WS_POPUP | WS_CAPTION | WS_SYSMENU, {0, 0, 300, 500}, mainFrame(), id_)) return false;
  manager->followers_.push_back(this);
  return true;
}

void CKvRxPaletteSet::noteUse() { lastUse = std::chrono::system_clock::now().time_since_epoch().count(); }

HWND fieldToTypeInto = nullptr;

void CKvRxPaletteSet::ShowPane(bool show, bool, bool activate) {
  if (show && !makeWindow()) return;
  if (show) noteUse();
  if (!show && focusWindow() && focusWindow()->isInside(window())) commandLineWindow()->SetFocus();
  ShowWindow(show ? SW_SHOW : SW_HIDE);
  if (show && activate) SetFocus();
  SetSysState(show);
}
