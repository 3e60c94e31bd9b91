// Where things are found and kept: support folders, files by name, settings that name folders.
// Parts of paths: core/path.h. Values of the profile: core/profile.h.
#pragma once
#include "core/result.h"
#include "core/text.h"

// A file by the name that is typed: beside the drawing, in the current folder, in the support folders, among what comes
// with the program. RTERROR, and an empty path, when there is none.
HostStatus kvedFindFile(std::wstring_view name, OdString& path);
std::vector<OdString> searchFolders();   // in that order
std::vector<OdString> supportFolders();  // those of the user and the program alone
// One that tells the program what to do: never from a folder that came with a drawing. Empty: there is none.
OdString findSettingsFile(std::wstring_view name);
// Where the linetypes (".lin") or multiline styles (".mln") are that each drawing can take from.
OdString standardFile(std::wstring_view extension);
OdString folderOfToolPatterns();                       // they count where no other hatch pattern has their name
void KvShowSearchFilePath(std::wstring_view missing);  // tells the user where it was looked for

// "MaxArray", "TemplatePath", "PrinterStyleSheetDir", "PrinterConfigDir", "TARN", "TARNDRV", and what the profile has
// under General. Names ignore case. "MaxArray" may also stand in the environment of the program.
HostStatus kvedGetEnv(std::wstring_view name, OdString& value);
void kvedSetEnv(std::wstring_view name, std::wstring_view value);
OdString templateFolder();  // "TemplatePath", which has title blocks from the beginning

OdString kvutGetAppDataDir();  // of the user, to be written to; without settings on disk a passing one
OdString kvutGetTarnAppDir();  // of the program
OdString kvutGetUserDocumentDir();
// The drawing at work lies among files that other programs remove, and the user hasn't chosen that place. The host
// knows.
extern bool (*hasPassingPlace)();
OdString folderForNewFiles();            // DWGPREFIX, once the drawing has a place that stays
bool isShipped(std::wstring_view path);  // with the program: nobody but its makers writes there
std::vector<OdString> SplitPahtUseSemicolon(std::wstring_view folders);

enum class FileNameCheck { kUsable, kAskWithDialog, kRefused };
namespace lmutads {
// A typed name made whole: folder, extension. Refused: the message says why. Allowed extensions may be none.
FileNameCheck KvEdCheckFileName(const OdString& typed, OdString& fullPath, OdString& message,
                                const std::vector<OdString>& allowedExtensions, const OdString& defaultExtension,
                                const OdString& defaultFolder = {});
}  // namespace lmutads
