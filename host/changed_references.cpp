#include "changed_references.h"

#include "core/file_version.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/database.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/session.h"
#include "long_waits.h"
#include "services/references.h"
#include "windows/message_loop.h"

using FileVersions = std::map<OdDbObjectId, std::string>;  // by reference

// Records that another drawing has become current, and the changed files reported last for each drawing.
struct Activation final : KvApDocManagerReactor {
  bool isNew = false;
  std::map<const OdDbDatabase*, FileVersions> reported;
  Activation() { kvDocManagerPtr()->addReactor(this); }
  void documentActivated(KvApDocument*) override { isNew = true; }
  void documentToBeDestroyed(KvApDocument* document) override { reported.erase(document->database()); }
};

// Checks at regular intervals, and when the user returns from another drawing: that may be a reference of this one.
void printChangedReferences() {
  static Activation activation;
  static DWORD last = GetTickCount();
  const DWORD interval = DWORD(shortVariable(L"XNOTIFYTIME")) * 1000;
  const bool isDue = activation.isNew || GetTickCount() - last >= interval;
  if (!isDue || !curDatabase() || session().isBusy()) return;
  last = GetTickCount();
  activation.isNew = false;
  const InBackground background;
  OdDbObjectIdArray changed;
  if (shortVariable(L"XREFNOTIFY")) kvdbGetXrefNeedReloadList(curDatabase(), changed);
  FileVersions versions;
  for (OdDbObjectId id : changed)
    versions[id] = fileVersion(open<OdDbBlockTableRecord>(id)->xrefDatabase()->getFilename());
  const FileVersions before = std::exchange(activation.reported[curDatabase()], versions);
  if (std::ranges::includes(before, versions)) return;
  printOutdatedReferences(changed);
  kvedPostCommandPrompt();
}
