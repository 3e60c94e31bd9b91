// CLIP: one object of any kind that can be clipped; what is asked then is up to its kind.
#include "app/command.h"
#include "blocks/minsert_block.h"
#include "core/variables.h"
#include "editor/current_space.h"
#include "editor/input.h"
#include "editor/output.h"
#include "editor/selection.h"
#include "entities/viewport.h"
#include "images/raster_image.h"
#include "prompts/prompts.h"
#include "tables/table.h"
#include "viewport/sheet_viewports.h"
#include "windows/resources.h"

namespace {

constexpr Text askObject{53180, L"\nSelect Object to clip: "}, invalidSelection{53182, L"*Invalid selection*"};
constexpr Text nothingSelected{53183, L"Nothing Selected.\n"}, isLocked{53184, L"\nThe object is on a locked layer"};
constexpr int nothingTyped = 52;  // ERRNO

// The class of the command for it; null for what can't be clipped.
const char* clipCommandOf(OdDbObjectId id) {
  if (findViewportByClipEntity(id)) return "CKvVPClipCmd";
  const auto entity = open<OdDbEntity>(id);
  const OdDbEntity* object = entity.get();
  if (castTo<OdDbViewport>(object)) return "CKvVPClipCmd";
  if (castTo<OdDbWipeout>(object) || castTo<OdDbTable>(object) || castTo<OdDbMInsertBlock>(object)) return nullptr;
  if (castTo<OdDbRasterImage>(object)) return "CKvImageclipCmd";
  if (castTo<OdDbBlockReference>(object)) return "CKvXClipCmd";
  return nullptr;
}

class CKvClipCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"CLIPCMD"; }
  int execute() override;
  static bool clip(OdDbObjectId id);
};

int CKvClipCmd::execute() {
  SelectionSet selected;
  if (kvedSSGet(L"I", selected) == RTNORM) {
    if (selected.length() == 1 && clip(selected[0].id)) return RTNORM;
    if (selected.length() > 1) kvutPrintf(invalidSelection);
  }
  for (;;) {
    OdDbObjectId id;
    OdGePoint3d point;
    const HostStatus status = kvedEntSel(askObject, id, point);
    if (status == RTERROR) {
      if (shortVariable(L"ERRNO") == nothingTyped) return RTCAN;
      kvutPrintf(nothingSelected);
      noteRefusal();
    } else if (status != RTNORM || clip(id)) {
      return status;
    }
  }
}

// False: another object is asked for.
bool CKvClipCmd::clip(OdDbObjectId id) {
  const char* command = clipCommandOf(id);
  const bool isViewport = command && std::string_view(command) == "CKvVPClipCmd";
  if (isViewport && shortVariable(L"TILEMODE")) return false;
  if (lmutads::isObjLocked(id)) return printfTerminalLsp(L"%s\n", isLocked), false;
  if (!command) return printfTerminalLsp(invalidSelection), false;
  return runCommandObject(command, OdDbObjectIdArray{id});
}

ANNOUNCE_COMMAND(CKvClipCmd);

}  // namespace
