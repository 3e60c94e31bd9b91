// Text files and tables that a drawing names, or a list beside it: whoever has sent the drawing may have named any file
// of the user's. They are read and written without a question when they lie in the drawing's folder or below it. Others
// the user allows: he picks or types the file himself, or answers a question (windows/ask_for_files.h). Reading is then
// allowed to all drawings in that folder, and for all files beside the one that was named.
// Other drawings, pictures, pages, fonts and the like may lie anywhere.
#pragma once
#include <vector>

#include "core/text.h"

struct NamedFile {
  OdString by;  // the drawing or list
  OdString file;
};

bool mayRead(const NamedFile& named);  // called while texts are drawn, also from several threads
bool mayWrite(const NamedFile& named);
void allowReading(const NamedFile& named);
void allow(const NamedFile& named);                            // to be written, too
void allowCopy(const OdString& copy, const NamedFile& named);  // what the drawing that it is a copy of may do
void allowFolders(const std::vector<OdString>& folders);       // until the program ends, for the drawings in them
