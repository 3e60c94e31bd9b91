// Colour books: lists of named colours. A book is a text file named like the book, with lines such as
// "SteelBlue 70,130,180". The files are in "colorbooks" of the user's profile folder and of the program's resources.
#pragma once
#include "core/color.h"

std::vector<OdString> EnumBookNames();
// In the order of the file. Empty if there is no such book.
std::vector<OdCmColor> colorsOfBook(std::wstring_view book);
// Ignores case. Returns false if the book or the colour is missing, and leaves `color` unchanged.
bool kvcmGetColorFromColorBookName(OdCmColor& color, std::wstring_view book, std::wstring_view name);
