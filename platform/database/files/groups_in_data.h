// What a DXF file has no place for, since its version is too old, stands among extended data, where only this program
// looks for it: each group followed by its value.
#pragma once
#include "core/resbuf.h"

inline constexpr wchar_t textBackground[] = L"TEXT_BACKGROUND";    // with its frame; before 2007 others show none
inline constexpr wchar_t newerValues[] = L"NEWER_VALUES";          // of a layer, a style or another record
inline constexpr wchar_t drawingSettings[] = L"DRAWING_SETTINGS";  // of a layer "0": each by its name, in R12

OdResBufList withNewerGroups(OdResBufList data, const wchar_t* title, const OdResBufList& groups);
// Takes them out of the data again. Empty: there are none.
OdResBufList takeNewerGroups(OdResBufList& data, const wchar_t* title);
