// Built-in pictures for message boxes, buttons and commands, by number or name.
#pragma once
#include "core/text.h"
#include "core/wintypes.h"

enum SystemIcon { kStopIcon, kQuestionIcon, kWarningIcon, kInformationIcon };
HICON systemIcon(SystemIcon icon, int size = 32);
CSize shownSize(const Pixels& picture);  // in logical pixels; on high-resolution screens the bitmap is larger
// Finds a button's picture by name or caption in resources/pictures.txt. The fallback is a neutral picture.
HBITMAP buttonPicture(std::wstring_view name, int size = 16);
HBITMAP commandPicture(std::wstring_view command, int size = 16);  // null if there is none
// A picture by number, or a strip of several, each of this size. The placeholder for a missing picture shows its
// number.
HBITMAP LoadPicture(int number, int width = 16, int height = 16);
// The same picture in colours for a selected row. Pictures not drawn by this module are returned unchanged.
HBITMAP pictureOnSelection(const HBITMAP& picture);
