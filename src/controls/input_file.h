#pragma once
#include "core/result.h"
#include "core/translation.h"

// A file to be read: from the dialog or typed, as FILEDIA says. It exists. A typed name may leave out the extension.
// RTREJ after a name that is no good, which the user was told.
HostStatus askInputFile(const Text& title, const Text& question, const wchar_t* extension, OdString& path);
// A name that was given otherwise. RTREJ after the message where it can't be found.
HostStatus findInputFile(OdString name, const wchar_t* extension, OdString& path);
// Of a file whose end is missing or can't be read, once what comes before has been imported.
void tellCutOff(const OdString& path, int objects);
