// Names of blocks: which ones can be used, and what stands behind them in the current drawing.
#pragma once
#include "core/array.h"
#include "core/text.h"
#include "core/translation.h"
#include "database/id.h"

enum class BlockNameFault { kNone, kEmpty, kTooLong, kInvalidCharacters };
BlockNameFault checkBlockName(const OdString& name);  // with EXTNAMES 0 names are shorter and have fewer signs
inline bool validateBlockName(const OdString& name) { return checkBlockName(name) == BlockNameFault::kNone; }
bool isValidBlockName(std::wstring_view name);  // for a new block, whatever EXTNAMES says

OdDbObjectId findBlockRecordId(std::wstring_view name);  // null when there is none
inline bool isBlockDefined(std::wstring_view name) { return !findBlockRecordId(name).isNull(); }
constexpr Text dependentBlock{24831, L"\nCannot insert an externally dependent block.\n"};
bool isExternalReferenceBlockName(std::wstring_view name);    // attached, or within an attached drawing
void refuseBlock(const OdString& name, const Text& unknown);  // one that ordinaryBlock doesn't find
int countBlockReferences(OdDbObjectId block);
OdArray<OdString> collectOrdinaryBlockNames();  // those that the user made

extern const wchar_t* const predefBlocks[6];          // callouts and tags of multileaders
bool isNotReservedBlockName(std::wstring_view name);  // neither of these nor an arrowhead

OdString getInsName();  // the block that INSERT offers; "*" before it: in parts
// The next drawing may lack the block, and take the name for a file: one that nobody can type, as files have them, isn't
// kept.
void setInsName(const OdString& name, bool exploded = false);
void setInsFile(const OdString& path);  // that was inserted in parts
OdString makeGuidBlockName();  // one that no block has
