// Permission to read and write the text files and tables that a drawing refers to. A drawing from somebody else may
// name any of the user's files, so only files in the drawing's folder or below it are accessed without asking. For all
// others the user's consent is needed: they pick or type the file themselves, or answer a prompt
// (windows/ask_for_files.h). Consent to read then holds for all drawings in that folder and for all files beside the
// named one.
// Other drawings, images, PDF pages, fonts and the like are not restricted.
#pragma once
#include <vector>

#include "core/text.h"

struct NamedFile {
  OdString by;  // the drawing or list that refers to the file
  OdString file;
};

bool mayRead(const NamedFile& named);  // called while text is drawn, also from several threads
bool mayWrite(const NamedFile& named);
void allowReading(const NamedFile& named);
void allow(const NamedFile& named);                            // permits writing as well as reading
void allowCopy(const OdString& copy, const NamedFile& named);  // gives a copied drawing the permissions of its original
void allowFolders(const std::vector<OdString>& folders);       // for drawings in these folders, until the program ends
