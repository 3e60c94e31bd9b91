// The command MAIL: creates a new mail with a copy of the drawing.
#include "app/command.h"
#include "core/temporary_folder.h"
#include "core/translation.h"
#include "core/variables.h"
#include "database/filer.h"
#include "database/files/drawing_files.h"
#include "editor/document.h"
#include "objects/older_versions.h"
#include "services/desktop.h"
#include "windows/message_box.h"

namespace {

// Creates a copy with the same name in a new temporary folder. It isn't deleted here, since the mail program reads it
// only when the user sends the mail.
OdString copyOfDrawing(OdDbDatabase& drawing) {
  const OdString name = textVariable(L"DWGNAME");
  const OdString folder = makeTemporaryFolder(L"mail");
  if (folder.empty()) return {};
  const OdString path = joinPath(folder, fileName(name));
  const SaveFormat format = formatThatHolds(drawing, usualFormat(drawing, path)).format;
  int leftOut = 0;
  const OdDbDate updated = drawing.tdupdate();
  const OdResult result = saveDrawingFile(drawing, path, format.version, leftOut);
  drawing.setTimes(drawing.tdcreate(), updated, drawing.tdindwg(), drawing.tdusrtimer());
  return result == eOk ? path : OdString();
}

class CKvMailCmd final : public RxCommand {
  int execute() override {
    OdDbDatabase* drawing = curDatabase();
    const OdString copy = drawing ? copyOfDrawing(*drawing) : OdString();
    if (!copy.empty() && composeMail(productName(), copy)) return RTNORM;
    if (!copy.empty()) {
      removeFile(copy);
      removeFolder(folderOf(copy));
    }
    KvUiMessageBox(nullptr, copy.empty() ? L"The copy of the drawing cannot be written." : L"There is no mail program.",
                   MB_ICONEXCLAMATION);
    return RTERROR;
  }
};
REGISTER_COMMAND(CKvMailCmd);

}  // namespace
