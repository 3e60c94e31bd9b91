// Validating and looking up block names.
#pragma once
#include "core/array.h"
#include "core/text.h"
#include "core/translation.h"
#include "database/id.h"

enum class BlockNameFault { kNone, kEmpty, kTooLong, kInvalidCharacters };
BlockNameFault checkBlockName(const OdString& name);  // EXTNAMES 0 allows only shorter names with fewer characters
inline bool validateBlockName(const OdString& name) { return checkBlockName(name) == BlockNameFault::kNone; }
bool isValidBlockName(std::wstring_view name);  // for new blocks; ignores EXTNAMES

OdDbObjectId findBlockRecordId(std::wstring_view name);  // null if there is none
inline bool isBlockDefined(std::wstring_view name) { return !findBlockRecordId(name).isNull(); }
constexpr Text dependentBlock{24831, L"\nCannot insert an externally dependent block.\n"};
bool isExternalReferenceBlockName(std::wstring_view name);    // an external reference, or a block within one
void refuseBlock(const OdString& name, const Text& unknown);  // prints why ordinaryBlock didn't find it
int countBlockReferences(OdDbObjectId block);
OdArray<OdString> collectOrdinaryBlockNames();  // blocks created by the user

extern const wchar_t* const predefBlocks[6];          // callouts and tags of multileaders
bool isNotReservedBlockName(std::wstring_view name);  // not one of these and not an arrowhead

OdString getInsName();  // default block of INSERT; a leading "*" means exploded
// The default may be used in another drawing that doesn't have the block, where it would be taken for a file name. So
// names that a user couldn't type, such as names read from files, aren't stored.
void setInsName(const OdString& name, bool exploded = false);
void setInsFile(const OdString& path);  // a file that was inserted exploded
OdString makeGuidBlockName();           // unique
