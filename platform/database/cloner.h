// Copies objects with everything they own, within a drawing or into another one. For the sources of this folder.
#pragma once
#include <deque>
#include <optional>
#include <unordered_map>

#include "core/memory_left.h"
#include "core/steps.h"
#include "database/database.h"
#include "database/id_mapping.h"
#include "database/id_set.h"
#include "database/styles/annotation_scale.h"

struct ForeignGroups;
class OdDbBlockTableRecord;
class OdDbSymbolTableRecord;
class OdDbTextStyleTableRecord;

class Cloner {
 public:
  Cloner(OdDbDatabase& destination, OdDbIdMapping& mapping, OdDb::DuplicateRecordCloning duplicates);
  // All or nothing is left to whoever runs it inside a transaction.
  OdResult clone(const OdDbObjectIdArray& ids, OdDbObjectId owner);
  // The copies are what a reference shows. Records that come along are named after it: "reference|" goes before the
  // name. Styles and the like hang on its block. Those that are there become as the reference has them now, but for
  // layers: users adjust these.
  void setReference(const OdDbBlockTableRecord& block);
  // Of the references of the other drawing only these come along. Where others aren't here either, what they have
  // called "plan|Walls" becomes the drawing's own: "plan$0$Walls".
  void setComing(IdSet references) { coming_ = std::move(references); }
  // The copies become what this block shows. What shows it is nothing that they may show: that comes by another name.
  void setFilled(OdDbObjectId block) { filled_ = block; }
  using Names = std::unordered_map<OdDbObjectId, OdString>;
  void nameReferences(Names names);               // as those of the other drawing are called here
  OdString nameHere(const OdString& name) const;  // of "wall|Doors" where "wall" is called "deck": "deck|Doors"
  // What stands for an object of the other drawing in this one: an equal one that is there, or a copy.
  OdDbObjectId counterpart(OdDbObjectId source);
  OdResult run();  // makes the copies that were planned

 private:
  enum class Home : uint8_t { kBlock, kTable, kDictionary, kOther };
  struct Job {
    OdDbObjectId source, place, owner;
    Home home;
    bool refersToEntities;  // perhaps to copied ones
    bool replaces;          // the contents of an equal object that is there
    OdString name;          // in the table or dictionary
  };

  using Parts = std::unordered_map<OdDbObjectId, OdDbObjectId>;

  void finish(Steps first);
  Steps::Pause before(Steps other);  // whoever yields this goes on when the other one is done
  Steps plan(OdDbObjectId source, OdDbObjectId owner, bool isPrimary, bool withContents = true);
  Steps bring(OdDbObjectId source);
  bool comesByPointer(OdDbObjectId source) const;
  OdDbObjectId usualMaterial(OdDbObjectId source) const;
  std::vector<OdDbObjectId> contentsOf(OdDbObjectId source) const;
  OdDbObjectId standIn(OdDbObjectId source) const;  // that is there or planned
  OdDbObjectId existing(OdDbObjectId owner, Home home, const OdString& name) const;
  void leadToPartsOf(OdDbObjectId equal, OdDbObjectId source);
  Parts partsOfEqual(const OdDbBlockTableRecord& block) const;
  OdDbObjectId partOfEqual(OdDbObjectId source);
  OdDbObjectId ledToByData(OdDbObjectId source);
  std::unique_ptr<OdDbObject> copyOf(const Job& job);
  OdResult store(const Job& job);
  void link(const Job& job);
  void keepDrawOrder(const Job& job);
  void planFrozenLayers();
  struct KnownScales {  // there may be thousands
    OdDbObjectId owner;
    std::unordered_multimap<std::wstring, OdDbObjectId> byName;
    void add(const OdDbScale& scale);
  };
  OdDbObjectId sameScale(OdDbObjectId owner, const OdDbScale& source, OdString& name) const;
  OdDbObjectId sameShapes(OdDbObjectId owner, const OdDbTextStyleTableRecord& shapes) const;
  OdString nameOfReference(const OdDbBlockTableRecord& reference) const;
  OdString nameInTable(const OdDbSymbolTableRecord& record) const;
  OdString nameInDictionary(const OdDbObject& source) const;
  bool isNamedAnew(const OdDbObject& object) const;
  bool isRenewed(const Job& job, OdDbObjectId here) const;
  OdResBufList translated(OdResBufList data) const;
  void carryForeign(const OdDbObject& source, OdDbObject& copy) const;
  OdResBufList dataOf(const OdDbObject& source, const OdDbObject& copy) const;
  OdDbObjectId reserve();

  OdDbDatabase& to_;
  OdDbIdMapping& mapping_;
  OdDb::DuplicateRecordCloning duplicates_;
  const OdDbDatabase* from_ = nullptr;
  OdString prefix_;
  OdDbObjectId reference_, filled_;
  std::optional<IdSet> coming_;
  mutable WantedMemory wanted_{1};  // as much for undo, what follows a command and the screen
  mutable Names references_;
  mutable KnownScales scales_;
  std::deque<Steps> underway_;  // the last one first
  std::vector<Job> jobs_;
  mutable std::map<std::shared_ptr<const ForeignGroups>, std::shared_ptr<const ForeignGroups>> foreign_;  // led here
  OdDbObjectIdArray frozenLayers_;                        // of references, in viewports that are copied
  std::unordered_map<OdDbObjectId, Parts> partsOfEqual_;  // by the source's blocks
  std::vector<OdString> otherBlocks_;                     // that are defined differently here
  std::unordered_map<OdDbObjectId, bool> isLike_;         // what is here, and the source's of that name
  OdResult failure_ = eOk;
};
