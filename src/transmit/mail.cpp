// MAIL: a copy of the drawing in a new mail.
#include "app/command.h"
#include "core/temporary_folder.h"
#include "core/translation.h"
#include "core/variables.h"
#include "database/drawing_file.h"
#include "database/drawing_state.h"
#include "database/external_references.h"
#include "database/filer.h"
#include "database/followed_files.h"
#include "editor/document.h"
#include "objects/older_versions.h"
#include "services/desktop.h"
#include "services/shown_files.h"
#include "transmit/package.h"
#include "windows/message_box.h"
#include "windows/read_files.h"

namespace {

// The copy bears the drawing's name, in a folder of its own. It stays until the system clears its temporary files: the
// mail program reads it when the user sends the mail.
OdString copyOfDrawing(OdDbDatabase& drawing) {
  OdString name;
  lmutads::getVar(L"DWGNAME", name);
  const OdString folder = makeTemporaryFolder(L"mail");
  if (folder.empty()) return {};
  const OdString path = joinPath(folder, fileName(name));
  const std::vector<uint8_t> thumbnail = drawing.thumbnailBitmap();
  setThumbnailFromView(drawing, [](const NamedFile&) { return false; });  // of what the mail holds
  // A DXF file goes as it was saved. Later changes are in its version if the user has chosen that, or it holds them.
  const int stored = drawing.originalFileVersion();
  const auto own = stored == OdDb::kShared ? OdDb::k2018 : OdDb::DwgVersion(stored);
  const bool isDxf = equalNoCase(fileExtension(path), L".dxf");
  const bool isKept = !hasUnsavedChanges(drawing.getFilename()) || drawing.state().isVersionChosen;
  const OdDb::DwgVersion version = !isDxf ? OdDb::kShared : isKept ? own : versionToHold(drawing, own).number;
  if (isDxf && version != own)
    kvutPrintf(Text{0, L"\nThe file in the mail is of version 2018: %s has no place for all of it (%s)."},
               nameOfDxfVersion(own), lostInVersion(drawing, own));
  int leftOut = 0;
  const OdDbDate updated = drawing.tdupdate();
  const OdResult result = saveDrawingFile(drawing, path, version, leftOut);
  drawing.setThumbnailBitmap(thumbnail);
  drawing.setTimes(drawing.tdcreate(), updated, drawing.tdindwg(), drawing.tdusrtimer());
  if (result != eOk) return {};
  tellUnreadTexts(drawing, path, version);
  const std::set<OdString> words = filesOfWords(drawing, path, version);
  tellFiles(takenIn, drawing.getFilename(), words);
  tellLayersOf(drawing, referencesOf(drawing), fileName(path));
  tellLeftOvers(drawing, drawing.getFilename());
  std::set<OdString> staying = fontsByPath(drawing);
  for (const PathIn& place : filesNamedIn(std::as_const(drawing)))
    if (const OdString file = fileBehind(place); !file.empty() && !words.contains(file)) staying.insert(file);
  tellFiles(Text{0, L"\nNamed by the drawing, but not in the mail (ETRANSMIT sends what it shows): %s"},
            drawing.getFilename(), staying);
  tellPathsOf(drawing, fileName(path), [&](const OdString& file) { return staying.contains(file); });
  return path;
}

class CKvMailCmd final : public RxCommand {
  int execute() override {
    OdDbDatabase* drawing = curDatabase();
    const OdString copy = drawing ? copyOfDrawing(*drawing) : OdString();
    if (!copy.empty() && composeMail(productName(), copy)) return RTNORM;
    if (!copy.empty()) removeFile(copy), removeFolder(folderOf(copy));
    KvUiMessageBox(nullptr, copy.empty() ? L"The copy of the drawing cannot be written." : L"There is no mail program.",
                   MB_ICONEXCLAMATION);
    return RTERROR;
  }
};
ANNOUNCE_COMMAND(CKvMailCmd);

}  // namespace
