// The pictures that come with the program: of message boxes, of buttons, by number or by name.
#pragma once
#include "core/text.h"
#include "core/wintypes.h"

enum SystemIcon { kStopIcon, kQuestionIcon, kWarningIcon, kInformationIcon };
HICON systemIcon(SystemIcon icon, int size = 32);
// A button's picture by its name or caption: one that tells what the button does, else a plain one.
HBITMAP buttonPicture(std::wstring_view name, int size = 16);
// A numbered picture. There is always one: its number stands for it until somebody draws it.
HBITMAP LoadPicture(int number, int width = 16, int height = 16);
