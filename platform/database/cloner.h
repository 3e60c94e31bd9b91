// Copies objects with everything that they own or need, within a drawing or into another one. Internal to this folder.
#pragma once
#include <deque>
#include <optional>
#include <unordered_map>

#include "core/memory_budget.h"
#include "core/resumable_task.h"
#include "database/database.h"
#include "database/id_mapping.h"
#include "database/id_set.h"
#include "database/styles/annotation_scale.h"

struct ForeignGroups;
class OdDbBlockTableRecord;
class OdDbSymbolTableRecord;
class OdDbTextStyleTableRecord;

// Prints a message if the originals have constraints from other programs that weren't copied.
void reportConstraintsLeft(const OdDbObjectIdArray& sources, const OdDbIdMapping& copies);

class Cloner {
 public:
  Cloner(const OdDbDatabase& source, OdDbDatabase& destination, OdDbIdMapping& mapping,
         OdDb::DuplicateRecordCloning duplicates);
  // Not atomic: run it inside a transaction to revert a partial copy.
  OdResult clone(const OdDbObjectIdArray& ids, OdDbObjectId owner);
  // The copies become the contents of this external reference. Symbols get its name as a prefix ("reference|name");
  // styles and similar objects are stored in a dictionary of its block. Existing symbols are updated, except for
  // layers, which the user may have changed.
  void setReference(const OdDbBlockTableRecord& block);
  // Only these external references of the source drawing are copied. Symbols of the others become ordinary ones, unless
  // the reference exists in the destination: "plan|Walls" becomes "plan$0$Walls".
  void setCopiedReferences(IdSet references) { copiedReferences_ = std::move(references); }
  // The copies become the contents of this block. They can't refer to blocks that contain it, so such blocks
  // are copied under new names.
  void setTargetBlock(OdDbObjectId block) { targetBlock_ = block; }
  using Names = std::unordered_map<OdDbObjectId, OdString>;
  void nameReferences(Names names);  // names in the destination for external references of the source
  // "wall|Doors" becomes "deck|Doors" if the reference "wall" is named "deck" here.
  OdString nameHere(const OdString& name) const;
  // The object in the destination that replaces one of the source: an existing equivalent or a copy.
  OdDbObjectId counterpart(OdDbObjectId source);
  OdResult run();  // creates the planned copies

 private:
  enum class Purpose : uint8_t { kWithinDrawing, kFromOtherDrawing, kForReference };
  enum class Home : uint8_t { kBlock, kTable, kDictionary, kOther };
  struct Job {
    OdDbObjectId source, place, owner;
    Home home;
    bool refersToEntities;  // only for copies within the drawing
    bool replaces;          // overwrites the contents of an existing equivalent object
    OdString name;          // key in the table or dictionary
  };

  using Parts = std::unordered_map<OdDbObjectId, OdDbObjectId>;

  void finish(ResumableTask first);
  ResumableTask::Pause before(ResumableTask other);  // a coroutine that yields this resumes after `other` has finished
  ResumableTask plan(OdDbObjectId source, OdDbObjectId owner, bool isPrimary, bool withContents = true);
  ResumableTask planParentStyle(const Job& job, bool isPrimary);
  ResumableTask planContents(OdDbObjectId container, OdDbObjectId copy, bool withContents);
  ResumableTask planReferences(Job& job);
  Job describe(const OdDbObject& source, OdDbObjectId owner) const;
  OdDbObjectId findExisting(Job& job) const;
  OdDbObjectId sameBlock(Job& job, const OdDbBlockTableRecord& source) const;
  void reuse(const Job& job, OdDbObjectId present, bool isPrimary);
  ResumableTask copyDependency(OdDbObjectId source);
  bool isCopiedByReference(OdDbObjectId source) const;
  OdDbObjectId usualMaterial(OdDbObjectId source) const;
  std::vector<OdDbObjectId> contentsOf(OdDbObjectId source) const;
  OdDbObjectId equivalentOf(OdDbObjectId source) const;  // existing or planned equivalent, if any
  OdDbObjectId existing(OdDbObjectId owner, Home home, const OdString& name) const;
  void mapPartsOf(OdDbObjectId equal, OdDbObjectId source);
  Parts partsOfEqual(const OdDbBlockTableRecord& block) const;
  OdDbObjectId partOfEqual(OdDbObjectId source);
  OdDbObjectId referredToByData(OdDbObjectId source);
  std::unique_ptr<OdDbObject> copyOf(const Job& job);
  OdResult store(const Job& job);
  void link(const Job& job);
  void keepDrawOrder(const Job& job);
  void planFrozenLayers();
  struct KnownScales {  // index by name, as a drawing may have thousands of scales
    OdDbObjectId owner;
    std::unordered_multimap<std::wstring, OdDbObjectId> byName;
    void add(const OdDbScale& scale);
  };
  void convertToOwnUnit(OdDbScale& scale) const;
  OdDbObjectId sameScale(OdDbObjectId owner, const OdDbScale& source, OdString& name) const;
  OdDbObjectId sameShapes(OdDbObjectId owner, const OdDbTextStyleTableRecord& shapes) const;
  OdString nameOfReference(const OdDbBlockTableRecord& reference) const;
  OdString nameInTable(const OdDbSymbolTableRecord& record) const;
  OdString nameInDictionary(const OdDbObject& source) const;
  bool isRenamed(const OdDbObject& object) const;
  bool isReplaced(const Job& job, OdDbObjectId present, bool isPrimary) const;
  OdResBufList translated(OdResBufList data) const;
  void carryForeign(const OdDbObject& source, OdDbObject& copy) const;
  OdResBufList dataOf(const OdDbObject& source, const OdDbObject& copy) const;
  OdDbObjectId reserve();

  const OdDbDatabase& from_;
  OdDbDatabase& to_;
  Purpose purpose_;
  OdDbIdMapping& mapping_;
  OdDb::DuplicateRecordCloning duplicates_;
  OdString prefix_;
  OdDbObjectId reference_, targetBlock_;
  std::optional<IdSet> copiedReferences_;
  mutable MemoryBudget wanted_{1};  // limits memory: undo, dependent objects and rendering need about as much again
  mutable Names references_;
  mutable KnownScales scales_;
  std::deque<ResumableTask> underway_;  // coroutines in progress, used as a stack with the newest first
  std::vector<Job> jobs_;
  // Translated unknown groups, by those of the source.
  mutable std::map<std::shared_ptr<const ForeignGroups>, std::shared_ptr<const ForeignGroups>> foreign_;
  // Layers of external references that are frozen in copied viewports.
  OdDbObjectIdArray frozenLayers_;
  std::unordered_map<OdDbObjectId, Parts> partsOfEqual_;  // by block of the source drawing
  std::vector<OdString> otherBlocks_;                     // source blocks whose definition in the destination differs
  // Cached results of comparing a block here with the source's block of the same name.
  std::unordered_map<OdDbObjectId, bool> isLike_;
  OdResult failure_ = eOk;
};
