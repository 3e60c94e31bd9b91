// Opens, saves and closes drawings, for the program and its commands.
#pragma once
#include <optional>

#include "core/text.h"
#include "database/filer.h"

class KvApDocument;

// Without `isAskedFor`, the drawing is closed when another one is opened, unless it was changed.
void newDrawing(bool isAskedFor = false);
bool isTemplate(const OdString& file);  // opening it from the desktop or by dropping creates a new drawing based on it
OdString newDrawingFrom(const OdString& templateFile, OdString& warning);  // parameters and result as for openDrawing()
// Opens a drawing, or activates it if it is open already. Returns an error message, or an empty text; on failure
// nothing changes. `warning` says what a damaged file lacks.
OdString openDrawing(const OdString& path, OdString& warning);
void printOtherUser(const KvApDocument* document);  // prints who else has the file open
// Reports missing and changed references of the current drawing, and asks the user how to proceed.
void reportReferences(bool isPersonThere);
// A version chosen by the user. Without it, the drawing keeps its own if that holds all of its contents.
using ChosenVersion = std::optional<OdDb::DwgVersion>;
// Saves the drawing and makes `path` its file. Returns an error message, or an empty text; on failure the old file
// stays. If the file can't hold everything, that counts as an error, unless `lacking` is given to receive the message.
OdString saveDrawing(KvApDocument* document, const OdString& path, ChosenVersion version = {},
                     OdString* lacking = nullptr);
// Warning if saving would overwrite changes by others, data that couldn't be read, or a file that the user doesn't know
// of. Usually empty.
OdString warningBeforeSaving(const KvApDocument* document, const OdString& path);
// What would be lost, before anything is written: "version R12 cannot hold the sheet Second". Empty if nothing is.
OdString lostInFile(const KvApDocument* document, const OdString& path, ChosenVersion version);
// The same for a drawing that is saved already, if no other file may contain the lost parts.
OdString lostOnClosing(const KvApDocument* document);
OdDb::DwgVersion usualVersion(const KvApDocument* document);  // in which it is saved unless the user chooses another
OdString withUsualExtension(const KvApDocument* document, const OdString& path, ChosenVersion version = {});
OdString problemWithDrawingName(const OdString& path, ChosenVersion version = {});  // what can be told before
// What a file of an older version lacks, unless that was reported before.
OdString newSimplifications(KvApDocument* document, bool hasNewName);
bool isChanged(KvApDocument* document);       // since it was opened or saved
bool hasUnsavedWork(KvApDocument* document);  // unsaved changes, or data that its file can't hold
// The file of a drawing; for an automatic backup copy, the original file.
struct Origin {
  OdString path;
  std::string state{};  // when it was read or saved: see FileStamp
};
Origin originOf(const KvApDocument* document);
uint64_t changeCount(KvApDocument* document);  // increases with each change
void closeDrawings();                          // discards unsaved changes
