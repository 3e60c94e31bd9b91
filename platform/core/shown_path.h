// Paths as dialogs and messages show them: as on this machine, like the command line does. They are understood wherever
// a path is typed.
#pragma once
#include "core/path.h"

// "C:\home\a\b.dxf" → "/home/a/b.dxf"; "b.dxf" and "\\server\a\b.dxf" stay as they are.
OdString shownPath(std::wstring_view path);
// Where a file is written that gets this path: what questions about replacing one show. Elsewhere when a folder in it
// is a link, else as above.
OdString shownPlace(std::wstring_view path);
// The file that is read by this path: what lines show when its contents go somewhere. Links that came along with a
// drawing may lead to it.
OdString shownSource(const OdString& path);
// The same, seen from a drawing or the like: "notes.txt", "../Details/door.dxf". The whole path where only the root
// holds both, and behind links: the user takes them for its place.
OdString shownSourceFrom(const OdString& work, const OdString& path);
// The same as the first for a path that a drawing holds: one that belongs to another machine stays as it is.
OdString shownSavedPath(std::wstring_view path);
