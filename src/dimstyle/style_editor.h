// Dialog with seven pages to edit a dimension style.
#pragma once
#include "dimstyle/edited_style.h"

class CWnd;

// Returns false if cancelled, but may have changed `style`. The position of the dialog is saved under `dialogName`.
bool editDimStyle(CWnd* parent, EditedStyle& style, const OdString& title, const wchar_t* dialogName);
