// System variables for folders, the user and the time.
#include <pwd.h>
#include <unistd.h>

#include "core/at_start.h"
#include "core/date.h"
#include "core/displayed_path.h"
#include "core/profile.h"
#include "core/variables.h"
#include "database/database.h"
#include "database/known_file.h"
#include "services/folders.h"

namespace {

OdResBuf withSeparator(const OdString& folder) {
  const OdString shown = displayedPath(folder);
  return OdResBuf(RTSTR, shown.ends_with(L'/') ? shown : OdString(shown + L"/"));
}

OdResBuf folderOfDrawing() {
  OdString file;
  if (const OdDbDatabase* drawing = workingDatabase()) {
    const OdString& shown = knownFile(*drawing).shownPath;
    file = shown.empty() ? drawing->getFilename() : shown;
  }
  return withSeparator(file.empty() || isRecoveryFile(file) ? kvutGetUserDocumentDir() : folderOf(absolutePath(file)));
}

OdResBuf userName() {
  const passwd* user = getpwuid(getuid());
  return OdResBuf(RTSTR, user ? fromUtf8(user->pw_name) : OdString());
}

const AtStart connected([] {
  computeVariable(L"DWGPREFIX", folderOfDrawing);
  computeVariable(L"TEMPPREFIX", [] { return withSeparator(temporaryFolder()); });
  computeVariable(L"LOGINNAME", userName);
  computeVariable(L"DATE", [] { return OdResBuf(RTREAL, OdDbDate::now().days); });
  computeVariable(L"DGNMAPPINGPATH", [] { return withSeparator(joinPath(kvutGetAppDataDir(), L"Support")); });
});

}  // namespace

bool (*isInTemporaryFolder)() = [] { return false; };

OdString folderForNewFiles() {
  return (isInTemporaryFolder() ? withSeparator(kvutGetUserDocumentDir()) : folderOfDrawing()).text();
}
