// An entry point for other modules, which find it in the module's library by name.
#include "core/path.h"
#include "core/result.h"
#include "core/shown_path.h"
#include "core/translation.h"
#include "editor/document.h"

// Once nothing runs any more. eOk, or eFileAccessErr when there is no such file.
extern "C" int openDWGfile(const OdString& path) {
  const bool isTypable = path.find_first_of(L"\r\n") == path.npos;
  if (!isTypable || !fileExists(absolutePath(path))) {
    kvutPrintf(Text{0, L"Open %s error!"}, shownPath(path));
    return eFileAccessErr;
  }
  kvDocManagerPtr()->sendStringToExecute(kvDocManagerPtr()->curDocument(), L"_.OPEN\n" + path + L"\n");
  return eOk;
}
