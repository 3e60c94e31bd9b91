// Formats paths for dialogs, messages and the command line, in the notation of this machine. Users can type them in
// this form wherever a path is expected.
#pragma once
#include "core/path.h"

// "C:\home\a\b.dxf" → "/home/a/b.dxf"; "b.dxf" and "\\server\a\b.dxf" are not changed.
OdString displayedPath(std::wstring_view path);
// Where a file with this path is actually written, for prompts about overwriting: differs from displayedPath() if a
// folder in the path is a symbolic link.
OdString displayedTarget(std::wstring_view path);
// The file that is actually read, with all links resolved, for messages that say whose contents are used. Links that
// came with a drawing may lead anywhere.
OdString displayedSource(const OdString& path);
OdString withSlashes(OdString path);  // "..\a\b.dxf" → "../a/b.dxf"
// Like displayedPath(), for a path stored in a drawing, which may be relative. One from another machine is not changed.
OdString displayedSavedPath(std::wstring_view path);
