// Mouse cursors: return values of WM_SETCURSOR, whose lParam is the mouse position.
#pragma once
#include "windows/constants.h"

enum PointerShape : LRESULT { IDC_ARROW = 0, IDC_SIZEWE, IDC_SIZENS, IDC_NO };
