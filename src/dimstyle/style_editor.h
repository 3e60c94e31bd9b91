// Changes a dimension style on seven pages.
#pragma once
#include "dimstyle/edited_style.h"

class CWnd;

// False when the user gave up; the style has changed all the same. The name of the dialog keeps its place.
bool editDimStyle(CWnd* parent, EditedStyle& style, const OdString& title, const wchar_t* dialogName);
