// Internal to this folder.
#pragma once
#include "core/text.h"
#include "database/block_record.h"
#include "database/cloner.h"
#include "database/drawing_state.h"
#include "database/external_references.h"
#include "database/filer.h"

namespace references {
// ---- Extended data of the block ----

inline constexpr wchar_t noteOfFile[] = L"TARN_REFERENCE_MADE", noteOfNested[] = L"TARN_REFERENCE_SHOWS",
                         pathGivenHere[] = L"TARN_PATH_GIVEN", listOfDefinitions[] = L"TARN_DEFINITIONS";
void setNote(OdDbObjectId id, const OdResBufList& note);  // removes it if there is only the application name
void forgetNotes(OdDbBlockTableRecord& block);
// The nested references of a file, by their names there: users rename them here.
using Nested = std::map<OdString, OdDbObjectId, LessNoCase>;
void noteNested(OdDbObjectId id, const Nested& nested);
Nested nestedNoted(const OdDbBlockTableRecord& reference);
// The user has set the path of a nested reference in this drawing.
void notePathGiven(OdDbObjectId id, bool isGiven);

// ---- shown.cpp ----

const DrawingState::Reference* loadedFile(const OdDbBlockTableRecord& block);
struct Shown {
  bool byDrawing = false;  // not only by other references
  std::vector<OdDbObjectId> byReferences;
};
Shown shownBy(const OdDbDatabase& host, const OdDbBlockTableRecord& block);
std::vector<OdDbObjectId> showersOf(const OdDbDatabase& drawing, OdDbObjectId shown);  // references whose files show it
std::vector<OdDbObjectId> shownOnlyBy(OdDbObjectId id);  // nested references that only this one shows
std::vector<OdDbObjectId> insertedReferences(const OdDbDatabase& drawing);
Opened<OdDbBlockTableRecord> blockAround(OdDbObjectId insertion);
OdString placeNamed(OdDbObjectId id);  // of its file, even if that is missing
void eraseAnyway(OdDbObjectId id);     // even on locked layers
void eraseContents(OdDbBlockTableRecord& block);

// ---- names.cpp ----

std::vector<OdDbObjectId> ownSymbols(const OdDbDatabase& drawing);
std::vector<OdDbObjectId> dependents(const OdDbDatabase& drawing, const OdString& reference);  // records of tables
std::vector<OdDbObjectId> definedBy(OdDbObjectId reference);                       // styles, materials and the like
std::vector<OdDbObjectId> allThatCameWith(const OdDbBlockTableRecord& reference);  // both
void renewDefinitions(OdDbObjectId reference, const OdDbDatabase& file, Cloner& cloner);
// Pictures, pages and layer states: their dictionaries and names there.
std::vector<std::pair<OdDbObjectId, OdString>> definitionsOf(const OdDbDatabase& drawing, const OdString& reference);
void eraseDefinitions(const OdDbDatabase& drawing, const OdString& reference);
void leaveDefinitions(const OdDbDatabase& drawing, const OdString& reference);      // erases only the unused ones
void eraseUnused(const OdDbDatabase& drawing, std::vector<OdDbObjectId>& records);  // those that are used stay there
void makeOwn(const std::vector<OdDbObjectId>& records, bool isPlain = false);  // with plain names, where these are free
void makeOwn(OdDbObjectId dictionary, const OdString& name);
void makePartsOwn(const OdDbDatabase& drawing, const OdString& reference);
OdString plainName(const OdDbSymbolTableRecord& record);  // "Walls" of "plan|Walls"
OdString ownName(const OdDbSymbolTableRecord& record, bool isPlain);

// ---- layers.cpp ----

OdDbObjectId copyOfLayer(OdDbObjectId id, const OdString& name);
void forgetErasedLayers(const OdDbDatabase& drawing);
}  // namespace references
