// Locates files and folders: support folders, file search, and settings that contain folders.
// For path operations see core/path.h, for settings core/profile.h.
#pragma once
#include "core/result.h"
#include "core/text.h"

class OdDbDatabase;

// Searches for a file by the name that was typed: in the drawing's folder, the current folder, the support folders and
// the installed files. Returns RTERROR and an empty path if there is none.
HostStatus kvedFindFile(std::wstring_view name, OdString& path);
std::vector<OdString> searchFolders();   // in that order
std::vector<OdString> supportFolders();  // only those of the user and of the program
// For files that control the program. Never searches folders that came with a drawing. Empty if there is none.
OdString findSettingsFile(std::wstring_view name);
// The default file for linetypes (".lin") or multiline styles (".mln"), available to every drawing.
OdString standardFile(std::wstring_view extension);
OdString ownLinetypeFile();  // for linetypes defined by the user
// The existing files with these names. Files of the user and the program come first, then those next to the drawing,
// which may be from somebody else.
std::vector<OdString> findPatternFiles(const std::vector<OdString>& names, const OdDbDatabase* drawing);
std::vector<OdString> ownPatternFiles();               // all in the user's support folders
OdString folderOfToolPatterns();                       // lowest priority among hatch patterns with the same name
void KvShowSearchFilePath(std::wstring_view missing);  // prints where the file was searched for

// Reads "MaxArray", "TemplatePath", "PrinterStyleSheetDir", "PrinterConfigDir", "TARN", "TARNDRV" and the values under
// General in the profile. Names are case-insensitive. "MaxArray" may also be an environment variable.
HostStatus kvedGetEnv(std::wstring_view name, OdString& value);
void kvedSetEnv(std::wstring_view name, std::wstring_view value);
OdString templateFolder();  // "TemplatePath"; contains title blocks from the start

OdString kvutGetAppDataDir();  // writable; a temporary folder if no settings are stored on disk
OdString kvutGetTarnAppDir();  // of the installed program
OdString kvutGetUserDocumentDir();
// Whether the current drawing is in a folder for temporary files that the user hasn't chosen, such as that of a mail
// attachment. Set by the host.
extern bool (*isInTemporaryFolder)();
OdString folderForNewFiles();            // DWGPREFIX, unless the drawing is in such a temporary place
bool isShipped(std::wstring_view path);  // an installed file, which users can't change
std::vector<OdString> SplitPahtUseSemicolon(std::wstring_view folders);

enum class FileNameCheck { kUsable, kAskWithDialog, kRefused };
namespace lmutads {
// Completes a typed file name with folder and extension. For kRefused, `message` has the reason. If `allowedExtensions`
// is empty, all are allowed.
FileNameCheck KvEdCheckFileName(const OdString& typed, OdString& fullPath, OdString& message,
                                const std::vector<OdString>& allowedExtensions, const OdString& defaultExtension,
                                const OdString& defaultFolder = {});
}  // namespace lmutads
