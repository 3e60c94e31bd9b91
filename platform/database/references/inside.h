// What the parts of external_references.h share: `shown.cpp` tells who shows whom, `loading.cpp` brings the contents of
// files, `layers.cpp` keeps what the user has set of their layers, `own.cpp` makes things the drawing's own,
// `leaving.cpp` takes references away.
#pragma once
#include "core/text.h"
#include "database/block_record.h"
#include "database/cloner.h"
#include "database/drawing_state.h"
#include "database/external_references.h"
#include "database/references/known_before.h"

class OdDbLayerTableRecord;

namespace references {
// ---- What the block notes ----

// On references that others show: whether the user has given them another path here.
inline constexpr wchar_t pathGivenHere[] = L"TARN_PATH_GIVEN";
inline constexpr wchar_t noteOfNested[] = L"TARN_REFERENCE_SHOWS";
inline constexpr wchar_t noteOfFile[] = L"TARN_REFERENCE_MADE";
inline constexpr wchar_t noteOfMoves[] = L"TARN_REFERENCE_MOVED";
inline constexpr wchar_t listOfLayers[] = L"TARN_LAYERS", listOfDefinitions[] = L"TARN_DEFINITIONS";  // hang on it
void setNote(OdDbObjectId id, const OdResBufList& note);
void forgetNotesOfFile(OdDbBlockTableRecord& reference);
void notePathGiven(OdDbObjectId id, bool isGiven);
// The reference notes what stands here for those that its file shows, by their names there: users rename these, and
// attach others.
using Noted = std::map<OdString, OdDbObjectId, LessNoCase>;
// References in the file of another one, behind what stands for them here.
using Nested = std::vector<std::pair<OdDbObjectId, OdDbObjectId>>;
void noteNested(OdDbObjectId id, const Noted& nested);
Noted notedNested(const OdDbBlockTableRecord& block);
FileChange changeSinceNoted(const OdDbBlockTableRecord& reference, const OdDbDatabase& file);
OdString drawnNoted(const OdDbBlockTableRecord& reference);  // a sum of what its file drew

// ---- Who shows a reference ----

const DrawingState::Reference* loadedFile(const OdDbBlockTableRecord& block);
struct Shown {
  bool byDrawing = false;  // itself, not only within other references
  std::vector<OdDbObjectId> byReferences;
};
Shown shownBy(const OdDbDatabase& host, const OdDbBlockTableRecord& block);
// Those of the drawing's references whose files show this one, too, and what it is there.
std::vector<OdDbObjectId> showersOf(const OdDbDatabase& drawing, OdDbObjectId shown);
OdDbDatabase* fileWithin(OdDbObjectId shower, OdDbObjectId shown);
// It and those around it, without the one that is given and what only leads there.
std::vector<OdDbObjectId> withThoseAround(OdDbObjectId id, OdDbObjectId end = {});
bool isShownBeside(OdDbObjectId reference, OdDbObjectId id);  // by what isn't in the drawing only for that one
std::vector<OdDbObjectId> shownOnlyBy(OdDbObjectId id);       // in the drawing only because this one shows them
std::vector<OdDbObjectId> insertedReferences(const OdDbDatabase& drawing);
void leaveName(OdDbObjectId reference);  // to something else: it gets one with a number, and a line says so
Opened<OdDbBlockTableRecord> blockAround(OdDbObjectId insertion);
OdString fileOf(const OdDbBlockTableRecord& block, const OdDbDatabase& host);
OdString placeNamed(OdDbObjectId id);  // of its file, also where none lies
void eraseAnyway(OdDbObjectId id);     // on locked layers, too
void eraseContents(OdDbBlockTableRecord& block);

// ---- What came with it ----

std::vector<OdDbObjectId> ownSymbols(const OdDbDatabase& drawing);
std::vector<OdDbObjectId> dependents(const OdDbDatabase& drawing, const OdString& reference);  // records of tables
std::vector<OdDbObjectId> definedBy(OdDbObjectId reference);                       // styles, materials and the like
std::vector<OdDbObjectId> allThatCameWith(const OdDbBlockTableRecord& reference);  // both
void renewDefinitions(OdDbObjectId reference, const OdDbDatabase& file, Cloner& cloner);
void eraseDefinitions(const OdDbDatabase& drawing, const OdString& reference);
void leaveDefinitions(const OdDbDatabase& drawing, const OdString& reference);      // erases only the unused ones
void eraseUnused(const OdDbDatabase& drawing, std::vector<OdDbObjectId>& records);  // those that are used stay there
void makeOwn(const std::vector<OdDbObjectId>& records);
void makePartsOwn(const OdDbDatabase& drawing, const OdString& reference);

// ---- Its layers ----

using LayersThere =
    std::map<OdString, OdDbObjectId, LessNoCase>;  // of its file and what that shows, by their names here
LayersThere layersThere(const OdDbBlockTableRecord& reference, const OdDbDatabase& file, const Cloner::Names& names);
// Returns the layers that it hides or shows anew, and the references that it has unloaded since.
IdSet noteOrigins(OdDbBlockTableRecord& reference, const LayersThere& there, const Nested& nested);
IdSet followLayers(const OdDbBlockTableRecord& reference, OdDbDatabase& file,
                   const LayersThere& there);  // returns those that have other names now
void tellGone(const OdDbBlockTableRecord& reference, const LayersThere& there,
              const IdSet& renamed);  // since it was loaded last
// What others show here already, and what was set here, stays as it is: where one that begins to show it, or has
// changed it, has it otherwise, that is told.
void tellOtherwiseShown(OdDbObjectId reference, const Noted& before, const LayersThere& layers, const IdSet& changed);
// Where others have the same file unloaded, its layers are set here already: what is hidden of it stays so.
void hideAsWhereUnloaded(OdDbObjectId reference, const OdString& path);
IdSet layersFrozenInViewports(const OdDbDatabase& drawing);
IdSet hiddenAmong(const OdDbDatabase& drawing, const std::vector<OdDbObjectId>& records);
void noteLayersAsTheyCame(const OdDbIdMapping& copies);
OdString descriptionThatCame(const OdDbLayerTableRecord& layer);
bool isSetHere(const OdDbLayerTableRecord& layer);  // otherwise than in its file, or in single viewports
void forgetItCame(OdDbSymbolTableRecord& record);
OdDbObjectId copyOfLayer(OdDbObjectId id, const OdString& name);
void forgetErasedLayers(const OdDbDatabase& drawing);
}  // namespace references
