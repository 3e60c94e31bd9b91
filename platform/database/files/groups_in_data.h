// Groups that a DXF version lacks are stored as extended data of this program, each followed by its value.
#pragma once
#include "core/resbuf.h"

// Background and frame of a text; other programs ignore them before 2007.
inline constexpr wchar_t textBackground[] = L"TEXT_BACKGROUND";
inline constexpr wchar_t newerValues[] = L"NEWER_VALUES";          // of layers, styles and other records
inline constexpr wchar_t drawingSettings[] = L"DRAWING_SETTINGS";  // on layer "0", by variable name, in R12

OdResBufList withNewerGroups(OdResBufList data, const wchar_t* title, const OdResBufList& groups);
// Removes these groups from the extended data and returns them; empty if there are none.
OdResBufList takeNewerGroups(OdResBufList& data, const wchar_t* title);
