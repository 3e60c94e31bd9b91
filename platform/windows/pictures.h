// The pictures that come with the program: of message boxes, of buttons, by number or by name.
#pragma once
#include "core/text.h"
#include "core/wintypes.h"

enum SystemIcon { kStopIcon, kQuestionIcon, kWarningIcon, kInformationIcon };
HICON systemIcon(SystemIcon icon, int size = 32);
CSize shownSize(const Pixels& picture);  // on a fine screen it has more pixels
// resources/pictures.txt holds the drawings. A button's picture follows from its name or caption; where none fits it is
// a plain one.
HBITMAP buttonPicture(std::wstring_view name, int size = 16);
HBITMAP commandPicture(std::wstring_view command, int size = 16);  // null: it has none
// A numbered picture, or several side by side, each of this size. Until somebody draws it, its number stands for it.
HBITMAP LoadPicture(int number, int width = 16, int height = 16);
// The same picture in colours that stand out on a selected row. One that isn't drawn by the program stays as it is.
HBITMAP pictureOnSelection(const HBITMAP& picture);
