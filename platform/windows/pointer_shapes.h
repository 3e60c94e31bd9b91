// What a window answers to WM_SETCURSOR, whose second value is the place: how the mouse pointer looks there.
#pragma once
#include "windows/constants.h"

enum PointerShape : LRESULT { IDC_ARROW = 0, IDC_SIZEWE, IDC_SIZENS, IDC_NO };
