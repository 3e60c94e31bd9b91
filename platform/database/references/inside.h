// Internal to this folder.
#pragma once
#include "core/text.h"
#include "database/block_record.h"
#include "database/cloner.h"
#include "database/drawing_state.h"
#include "database/external_references.h"
#include "database/filer.h"

namespace references {
// ---- Extended data of the reference's block ----

inline constexpr wchar_t noteOfFile[] = L"TARN_REFERENCE_MADE", noteOfNested[] = L"TARN_REFERENCE_SHOWS",
                         pathGivenHere[] = L"TARN_PATH_GIVEN", listOfDefinitions[] = L"TARN_DEFINITIONS";
void setNote(OdDbObjectId id, const OdResBufList& note);  // removes the data if there is only the application name
void forgetNotes(OdDbBlockTableRecord& block);
// Nested references of a file, by their names in it. The user may have renamed them in this drawing.
using Nested = std::map<OdString, OdDbObjectId, LessNoCase>;
void noteNested(OdDbObjectId id, const Nested& nested);
Nested nestedNoted(const OdDbBlockTableRecord& reference);
// The user has set the path of a nested reference in this drawing.
void notePathGiven(OdDbObjectId id, bool isGiven);

// ---- reference_graph.cpp ----

const DrawingState::Reference* loadedFile(const OdDbBlockTableRecord& block);
struct Shown {
  bool byDrawing = false;  // inserted by the drawing itself, not only in other references
  std::vector<OdDbObjectId> byReferences;
};
Shown shownBy(const OdDbDatabase& host, const OdDbBlockTableRecord& block);
// References whose files contain it.
std::vector<OdDbObjectId> referencesContaining(const OdDbDatabase& drawing, OdDbObjectId shown);
std::vector<OdDbObjectId> shownOnlyBy(OdDbObjectId id);  // nested references that no other reference contains
std::vector<OdDbObjectId> insertedReferences(const OdDbDatabase& drawing);
Opened<OdDbBlockTableRecord> blockAround(OdDbObjectId insertion);
OdString placeNamed(OdDbObjectId id);       // of its file, even if that is missing
void eraseOnLockedLayers(OdDbObjectId id);  // even on locked layers
void eraseContents(OdDbBlockTableRecord& block);

// ---- names.cpp ----

std::vector<OdDbObjectId> ownSymbols(const OdDbDatabase& drawing);
std::vector<OdDbObjectId> dependents(const OdDbDatabase& drawing, const OdString& reference);  // symbol table records
// Styles, materials and similar objects.
std::vector<OdDbObjectId> definedBy(OdDbObjectId reference);
std::vector<OdDbObjectId> symbolsAndDefinitionsOf(const OdDbBlockTableRecord& reference);  // symbols and definitions
void renewDefinitions(OdDbObjectId reference, const OdDbDatabase& file, Cloner& cloner);
// Images, underlays and layer states of a reference: the dictionaries that contain them, and their keys.
std::vector<std::pair<OdDbObjectId, OdString>> definitionsOf(const OdDbDatabase& drawing, const OdString& reference);
void eraseDefinitions(const OdDbDatabase& drawing, const OdString& reference);
void leaveDefinitions(const OdDbDatabase& drawing, const OdString& reference);  // erases only the unused ones
// Removes the erased ones from `records`.
void eraseUnused(const OdDbDatabase& drawing, std::vector<OdDbObjectId>& records);
// isPlain: without the reference's name, unless that is taken.
void bindRecords(const std::vector<OdDbObjectId>& records, bool isPlain = false);
void bindRecords(OdDbObjectId dictionary, const OdString& name);
void bindParts(const OdDbDatabase& drawing, const OdString& reference);
OdString plainName(const OdDbSymbolTableRecord& record);  // "Walls" of "plan|Walls"
OdString boundName(const OdDbSymbolTableRecord& record, bool isPlain);

// ---- layers.cpp ----

OdDbObjectId copyOfLayer(OdDbObjectId id, const OdString& name);
void forgetErasedLayers(const OdDbDatabase& drawing);
}  // namespace references
