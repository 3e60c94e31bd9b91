#include "editor/output.h"

#include <cstdio>

#include "core/variables.h"
#include "database/block_record.h"
#include "database/database.h"
#include "editor/command_run.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "entities/entity.h"
#include "windows/message_box.h"

namespace {

std::function<void(const OdString&)>& sink() {
  static std::function<void(const OdString&)> where = [](const OdString& text) {
    std::fputs(utf8(text).c_str(), stdout);
  };
  return where;
}

bool isSilent() { return session().byProgram() && !shortVariable(L"CMDECHO", 1); }

void printUnlessSilent(const wchar_t* text) {
  if (!isSilent()) sink()(text);
}
const bool printing = [] {
  printText = printUnlessSilent;
  return true;
}();

// What is to be regenerated when the command is over.
struct PostedRegens {
  bool everything = false;
  OdDbObjectIdArray objects;
} posted;

void regenerate(OdDbObjectId id) {
  if (auto entity = open<OdDbEntity>(id, OdDb::kForRead)) entity->regenerate();
}

void regenerateSpace(OdDbObjectId block) {
  lmutads::travelBlockTableRecord(block, [](OdDbEntity* entity) { entity->regenerate(); });
}

}  // namespace

void showCommandLine(std::function<void(const OdString&)> where) { sink() = std::move(where); }
void kvedPrompt(const OdString& text) {
  if (!text.empty()) sink()(text);
}
void showPrompt(const OdString& text) {
  if (!text.empty() && !isSilent()) sink()(text);
}
void kvedAlert(const OdString& text) { KvUiMessageBox(nullptr, text.c_str()); }

void kvedRedraw(OdDbObjectId id, int mode) {
  auto entity = open<OdDbEntity>(id);
  if (!entity) return;
  if (mode == kHighlightEntity) entity->highlight();
  if (mode == kUnhighlightEntity) entity->unhighlight();
  if (mode == kRedrawEntity) entity->draw();
}
void kvedRedraw(const SelectionSet& set, int mode) {
  for (const SelectedObject& object : set) kvedRedraw(object.id, mode);
}

void kvedPostRegen(uint32_t what, const OdDbObjectIdArray& ids) {
  if (what == kRegenObjects && !ids.empty()) {
    posted.objects.append(ids);
  } else {
    posted.everything = true;
  }
}

void runPostedRegens() {
  const PostedRegens work = std::exchange(posted, {});
  if (work.everything) return lmutads::KvedRegenAll();
  for (OdDbObjectId id : work.objects) regenerate(id);
}

void kvdbEntUpd(OdDbObjectId id) { kvedRedraw(id, kRedrawEntity); }

void lmutads::KvedRegen() {
  if (OdDbDatabase* database = curDatabase()) regenerateSpace(database->currentSpaceId());
}
void lmutads::KvedRegenAll() {
  OdDbDatabase* database = curDatabase();
  if (!database) return;
  auto blocks = database->getBlockTable();
  for (OdDbObjectId id : blocks->newIterator()) regenerateSpace(id);
}
