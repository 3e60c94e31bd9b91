// Opens, saves and closes drawings, for the program and its commands.
#pragma once
#include <optional>

#include "database/insertion_units.h"
#include "objects/save_formats.h"

class KvApDocument;

// Opens an empty drawing. Without `isAskedFor` it is only a placeholder, which closes when another drawing is opened
// before it was changed.
void newDrawing(bool isAskedFor = false, OdDb::UnitsValue unit = OdDb::kUnitsMillimeters);
bool isTemplate(const OdString& file);  // opening it from the desktop creates a new drawing based on it

// Both return an error message, or an empty text. On failure nothing changes. `warning` says what a damaged file lacks.
OdString newDrawingFrom(const OdString& templateFile, OdString& warning);
OdString openDrawing(const OdString& path, OdString& warning);  // activates the drawing if it is already open
void printOtherUser(const KvApDocument* document);              // prints who else has the file open
// Reports missing and changed references of the current drawing, and asks the user how to proceed.
void reportReferences();

// A version chosen by the user. Without one, a drawing keeps its version, or gets a newer one that holds more of it.
using ChosenVersion = std::optional<OdDb::DwgVersion>;

// How a drawing will be saved. The texts are empty in ordinary cases.
struct SavePlan {
  KvApDocument* document;
  OdString name;  // as given by the user, with an extension
  OdString path;  // absolute
  SaveFormat format{};
  bool isOwnFile = false;  // the drawing's present one
  bool isVersionChosen = false;
  OdString lost{};      // what the file can't hold: "version R12 cannot hold the sheet Second"
  OdString whyNewer{};  // what the drawing's own version can't hold, if the format is a newer one
  OdString problem{};   // why the drawing can't be saved there at all
  OdString warning{};   // asks for confirmation: changes by others or unreadable data would be overwritten
};
SavePlan planSaving(KvApDocument* document, const OdString& name, ChosenVersion version = {});

struct SaveResult {
  bool isSaved;
  OdString problem;  // also set if the file was saved, but lacks objects that its version can't hold
};
// Saves without a question, and makes the file the drawing's own. On failure the old file stays.
SaveResult save(const SavePlan& plan);
// The same while a command waits for an answer. See between_commands.h for what the file contains.
SaveResult saveWhileRunning(const SavePlan& plan);

bool isChanged(KvApDocument* document);        // since it was opened or saved
bool hasUnsavedWork(KvApDocument* document);   // unsaved changes, or data that its file can't hold
uint64_t changeCount(KvApDocument* document);  // increases with each change
void closeDrawings();                          // discards unsaved changes
