// OOPS brings back what ERASE removed last, also after other commands.
#include "editor/command_stack.h"
#include "editor/input.h"
#include "entities/entity.h"
#include "host_commands.h"

static void oops() {
  int count = 0;
  for (OdDbObjectId id : lastErasedEntities()) {
    auto entity = open<OdDbEntity>(id, OdDb::kForWrite, kOpenErased | kOpenOnLockedLayer);
    if (entity && id.isErased()) count += entity->erase(false) == eOk;
  }
  kvutPrintf(count ? L"\n%d found" : L"\nThere is nothing to bring back.", count);
}

void addOopsCommand() { addHostCommand(L"OOPS", oops); }
