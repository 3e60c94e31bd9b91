// Makes a dimension style from another one, for all dimensions or for one kind.
#pragma once
#include "dimstyle/listed_styles.h"

class CWnd;

OdDbObjectId addDimStyle(const EditedStyle& style);  // null when the name is taken
// Null when the user gave up.
OdDbObjectId createDimStyle(CWnd* parent, const std::vector<ListedStyle>& styles, const ListedStyle& from);
