// Validation and normalisation of symbol names, and reserved names.
#pragma once
#include "core/text.h"
#include "database/id.h"

// Whether the name contains one of \ < > / ? " : ; * | , = ` or of `more`, which are forbidden in some kinds of names.
bool hasBadLetters(std::wstring_view name, std::wstring_view more = {});
bool isValidSymbolName(std::wstring_view name);  // not empty, at most 255 characters, all of them valid
OdString validSymbolName(OdString text);         // replaces each invalid character by _
// Normalises a name, so that names that look alike become equal; writes invisible characters as codes.
OdString normalisedName(OdString name);
// Disables this normalisation while a file is read, which may contain several such names.
extern bool keepsExactNames;
void makeVisibleNamesUnique(const OdDbDatabase& drawing);  // then renames records whose names look alike
// Makes a name from a file valid. Many programs write question marks for characters that they can't encode.
OdString storedName(OdString name);
// RTNORM if it is valid; EXTNAMES = 0 limits names to 31 characters.
HostStatus kvdbSNValid(const wchar_t* name, int flags = 0);

namespace symbol {
bool isByLayerName(std::wstring_view name);
bool isByBlockName(std::wstring_view name);
bool isContinuousName(std::wstring_view name);
bool isLayerZeroName(std::wstring_view name);
bool isModelSpaceName(std::wstring_view name);
bool isLayoutBlockName(std::wstring_view name);  // model space or the block of a layout
}  // namespace symbol

// Names assigned by the program, such as "ByLayer" (index 0), optionally in the user's language.
OdString kvdbGetReservedString(int i, bool localized);     // empty for an index past the end
bool kvdbIsReservedString(std::wstring_view text, int i);  // compares with both forms, case-insensitive

// Registers an application for extended data in the working drawing. Also RTNORM if it is registered already.
HostStatus kvdbRegApp(const OdString& name);
