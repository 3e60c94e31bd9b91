// Creates a dimension style based on another one, for all dimensions or for one type.
#pragma once
#include "dimstyle/listed_styles.h"

class CWnd;

OdDbObjectId addDimStyle(const EditedStyle& style);  // returns null if the name exists
// Asks for name and settings. Returns null if the user cancelled.
OdDbObjectId createDimStyle(CWnd* parent, const std::vector<ListedStyle>& styles, const ListedStyle& from);
