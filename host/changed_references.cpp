#include "changed_references.h"

#include "core/variables.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/session.h"
#include "long_waits.h"
#include "services/references.h"
#include "windows/message_loop.h"

// Records that another drawing has become current, and the last message for each drawing.
struct Activation final : KvApDocManagerReactor {
  bool isNew = false;
  std::map<const OdDbDatabase*, OdString> told;
  Activation() { kvDocManagerPtr()->addReactor(this); }
  void documentActivated(KvApDocument*) override { isNew = true; }
  void documentToBeDestroyed(KvApDocument* document) override { told.erase(document->database()); }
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
  const OdString names = outdatedReferences(*curDatabase());
  if (names == std::exchange(activation.told[curDatabase()], names) || names.empty()) return;
  printOutdatedReferences(names);
  kvedPostCommandPrompt();
}
