// The internal state behind OdDbDatabase. Internal to this folder.
#pragma once
#include <set>
#include <unordered_set>

#include "core/file_version.h"
#include "core/memory_left.h"
#include "database/change_log.h"
#include "database/database.h"
#include "database/external_references.h"
#include "database/id_set.h"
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

  // place() assigns a slot to an object, or returns null if it is refused. tellAppended() sends the notifications, once
  // the object is also in its container.
  OdDbStub* place(std::unique_ptr<OdDbObject>& object, OdDbObjectId owner, OdDbHandle handle, OdResult& result);
  OpenedObject tellAppended(OdDbStub* slot);
  void resetHeader();  // sets the defaults of a new drawing

  OdDbDatabase* const database;
  Slots slots;
  ChangeLog log;
  WantedMemory copied{1};  // limits the memory for copies within the drawing by the current command
  ReactorList<OdDbDatabaseReactor> reactors;
  OdDbTransactionManager transactions;
  OdDbObjectContextManager contexts;
  OdDbLayerStateManager layerStates;

  std::vector<HeaderValue> header;              // in the order of headerVariables()
  std::vector<DimensionValue> dimensionValues;  // the current dimension variables
  // These change a value, record it for undo and notify the reactors.
  void setHeader(int variable, HeaderValue value);
  void setDimension(Dim which, DimensionValue value);
  void setPlace(OdDbObjectId& which, OdDbObjectId id, const wchar_t* name);  // one of the three ids below
  OdDbObjectId currentLayout, paperSpace, activeViewport;
  std::vector<const wchar_t*> undoneVariables;  // variables changed by undo, still to be notified
  void tellVariable(const wchar_t* name, bool before) const;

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
  void noteAsInFile(bool isSo);

  struct Reference {
    std::shared_ptr<OdDbDatabase> drawing;                     // shared by references to the same file
    std::unordered_map<OdDbObjectId, OdDbHandle> originals{};  // handles in that file, by copy in this drawing
    std::unordered_map<OdDbObjectId, OdDbObjectId> nested{};   // external references in that file, by their block here
    FileChange change{};                                       // since the reference was last loaded
  };
  std::unordered_map<OdDbObjectId, Reference> references;  // loaded external references, by block
  // Set while a reference loads again what it showed before, which doesn't count as a change.
  bool isReloading = false;

  OdString filename, originalName, originalFile;  // originalFile is originalName with symbolic links resolved
  // Folders that the drawing was stored in since it was opened, oldest first.
  std::vector<OdString> formerFolders;
  int originalVersion = 33;
  bool isVersionChosen = false;  // chosen by the user
  bool keepsTimes = false;       // a temporary copy of a file: timestamps aren't updated
  SeenFile seen;                 // identity of a reference's file before it was read
  // The file is damaged or still being copied, so missing objects don't count as erased.
  bool isReadInPart = false;
  std::string contents;  // checksum of the file contents when it was read
  IdSet toldViewports;
  // Files that remote texts refer to and for which the user was already asked for permission.
  std::set<OdString> textsAskedFor;
  std::set<OdString> undefined;  // linetypes and blocks that the file refers to but doesn't define
  bool lacksScales = false;      // the file had no scale list
  bool lacksCodePage = false;    // the file doesn't state its code page, so text may have been decoded wrongly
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
