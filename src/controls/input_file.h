// Choosing a file to import.
#pragma once
#include "core/result.h"
#include "core/translation.h"

// Asks for an existing file to read, with a dialog or at the command line depending on FILEDIA. A typed name needn't
// include the extension. Returns RTREJ after an error message if the file can't be read.
HostStatus askInputFile(const Text& title, const Text& question, const wchar_t* extension, OdString& path);
// Finds a file whose name was specified in another way. Returns RTREJ after an error message if it doesn't exist.
HostStatus findInputFile(OdString name, const wchar_t* extension, OdString& path);
// Reports that the file was truncated or damaged and only these objects were imported.
void warnTruncatedFile(const OdString& path, int objects);
