// The internal state behind OdDbDatabase. Internal to this folder.
#pragma once
#include <set>
#include <unordered_set>

#include "core/memory_budget.h"
#include "database/change_log.h"
#include "database/database.h"
#include "database/external_references.h"
#include "database/filer.h"
#include "database/id_set.h"
#include "database/known_file.h"
#include "database/reactors.h"
#include "database/styles/annotation_scale.h"
#include "database/styles/dimension_settings.h"
#include "database/styles/layer_states.h"
#include "database/transactions.h"

// A value of the drawing header. References are stored as ids.
using HeaderValue = std::variant<int64_t, double, OdString, OdGePoint3d, OdCmColor, OdDbObjectId>;

class DrawingState {
 public:
  DrawingState(OdDbDatabase* database, bool withUndo)
      : database(database),
        slots(database),
        log(database, withUndo),
        transactions(database),
        contexts(database),
        layerStates(database) {}

  // place() assigns a slot to an object, or returns null if it is refused. notifyAppended() sends the notifications,
  // once the object is also in its container.
  OdDbStub* place(std::unique_ptr<OdDbObject>& object, OdDbObjectId owner, OdDbHandle handle, OdResult& result);
  OpenedObject notifyAppended(OdDbStub* slot);
  void resetHeader();  // sets the defaults of a new drawing

  OdDbDatabase* const database;
  Slots slots;
  ChangeLog log;
  MemoryBudget copied{1};  // limits the memory for copies within the drawing by the current command
  ReactorList<OdDbDatabaseReactor> reactors;
  OdDbTransactionManager transactions;
  OdDbObjectContextManager contexts;
  OdDbLayerStateManager layerStates;

  std::vector<HeaderValue> header;              // in the order of headerVariables()
  std::vector<DimensionValue> dimensionValues;  // the current dimension variables
  // These change a value, record it for undo and notify the reactors.
  void setHeader(int variable, HeaderValue value);
  void setDimension(Dim which, DimensionValue value);
  void setPlace(OdDbObjectId& which, OdDbObjectId id, const wchar_t* name);  // one of the three below
  OdDbObjectId currentLayout, paperSpace, activeViewport;
  std::vector<const wchar_t*> undoneVariables;  // variables changed by undo, still to be notified
  void notifyVariable(const wchar_t* name, bool before) const;

  enum Table { kBlocks, kLayers, kLinetypes, kTextStyles, kDimStyles, kUcs, kViews, kViewports, kRegApps, kTables };
  OdDbObjectId tables[kTables];
  OdDbObjectId namedObjects;
  // Cached, since they are needed all the time.
  OdDbObjectId modelSpace, layerZero, byLayer, byBlock, continuous;

  // The first call of each iterates over all objects. layersInUse() is recomputed after any change; insertionsOf() only
  // examines objects that have changed since.
  const std::unordered_set<OdDbObjectId>& layersInUse();
  OdDbObjectIdArray insertionsOf(OdDbObjectId block);
  bool isPictureOfTable(OdDbObjectId block);
  void noteChange(OdDbStub* slot);

  struct Reference {
    std::shared_ptr<OdDbDatabase> drawing;                     // shared by references to the same file
    std::unordered_map<OdDbObjectId, OdDbHandle> originals{};  // handles in that file, by copy in this drawing
    std::unordered_map<OdDbObjectId, OdDbObjectId> nested{};   // external references in that file, by their block here
    FileChange change{};                                       // since the reference was last loaded
  };
  std::unordered_map<OdDbObjectId, Reference> references;  // loaded external references, by block
  bool isReloading = false;                                // see isReloadingReference()

  KnownFile file;
  std::set<OdDbObjectId> waitingForRelativePaths;  // see followed_files.h
  std::vector<uint8_t> thumbnail;
  OdDbDate created, updated, editedBefore, openedAt, timerBefore, timerStarted;

 private:
  void takeContainer(OdDbStub* slot);
  void findInsertions();

  uint64_t changes_ = 0, layersAsOf_ = uint64_t(-1);
  std::unordered_set<OdDbObjectId> layersInUse_;
  // May include erased insertions, and some that refer to another block now.
  std::unordered_map<OdDbObjectId, IdSet> insertions_, tables_;
  // Objects changed since insertions_ was updated; no value: any object may have changed.
  std::optional<std::vector<OdDbStub*>> changed_;
};

// Anonymous blocks that nothing shows any more, because the objects that used them were erased.
// They are only kept for undo.
OdDbObjectIdArray blocksOfErased(const OdDbDatabase& drawing);
