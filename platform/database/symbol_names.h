// Which names symbols may have, and the names that mean something.
#pragma once
#include "core/text.h"
#include "database/id.h"

// \ < > / ? " : ; * | , = ` stand in no name; some kinds of names refuse more letters.
bool hasBadLetters(std::wstring_view name, std::wstring_view more = {});
bool isValidSymbolName(std::wstring_view name);  // not empty, at most 255 characters, none of them bad
OdString validSymbolName(OdString text);         // with _ for each letter that names can't have
OdString seenName(OdString name);                // one for all that look alike; what nobody sees is written out
extern bool keepsSpellings;                      // while a file is read: it may have several that do
void nameAsSeen(const OdDbDatabase& drawing);    // those get different names then
// A name as a file holds it. Programs write question marks for letters that they can't, which no name may have.
OdString storedName(OdString name);
HostStatus kvdbSNValid(const wchar_t* name, int flags = 0);  // RTNORM when valid; EXTNAMES 0 allows 31 characters

namespace symbol {
bool isByLayerName(std::wstring_view name);
bool isByBlockName(std::wstring_view name);
bool isContinuousName(std::wstring_view name);
bool isLayerZeroName(std::wstring_view name);
bool isModelSpaceName(std::wstring_view name);
bool isLayoutBlockName(std::wstring_view name);  // model space and every sheet
}  // namespace symbol

// Names that the system itself gives, with their form in the user's language; 0 is "ByLayer".
OdString kvdbGetReservedString(int i, bool localized);     // empty beyond the last one
bool kvdbIsReservedString(std::wstring_view text, int i);  // either form, case ignored

// Extended data belongs to an application that is registered in the working drawing. RTNORM also when it was.
HostStatus kvdbRegApp(const OdString& name);
