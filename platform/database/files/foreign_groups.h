// Preserves groups that the class of an object doesn't know. They are kept with the object and written back to files.
#pragma once
#include <memory>
#include <set>

#include "database/filer.h"

class FileReader;
class OdDbObject;

struct ForeignGroups {
  struct Part {
    OdString marker;      // subclass marker of the class; empty before the first one
    OdResBufList groups;  // between the class's own groups
    OdResBufList others;  // lists in braces, and whole unknown subclasses after this one, with their markers
  };
  std::vector<Part> parts;          // one for each class that has read the object
  OdResBufList beginData, endData;  // for blocks: extended data of the BLOCK and ENDBLK records
  size_t memory() const;            // approximate size
};

// Begins a list with a number in our own file format. Objects with the same number share their preserved groups, which
// are only stored with the first one.
extern const OdResBuf sharedForeignGroups;

// Applications may add lists in braces (102 {NAME … 102 }). They are removed before a class reads the object, so that
// it doesn't mistake them for its own groups.
struct ForeignList {
  size_t place;  // index among the object's remaining groups
  OdResBufList groups;
};
// The lists of an object, including their braces.
std::vector<std::span<DxfItem>> foreignLists(std::span<DxfItem> items);

// Optimisation: remembers which unread groups aren't worth preserving, by class. Objects with the same
// unread groups are skipped.
class UsualGroups {
 public:
  bool has(const OdRxClass* type, std::span<const DxfItem> items) const;
  void note(const OdRxClass* type, std::span<const DxfItem> items);
  size_t count() const { return count_; }

 private:
  struct Unread {
    std::string marker;
    int group;
  };
  std::map<const OdRxClass*, std::vector<Unread>> usual_;
  size_t count_ = 0;
};

// Separates unknown groups from those that an object's classes have read.
class ForeignGroupFinder {
 public:
  // Returns the groups of an object without its lists in braces; valid until the next call. With keepsAll, for classes
  // that preserve everything themselves, the lists are kept.
  std::span<DxfItem> withoutLists(std::span<DxfItem> items, bool keepsAll, FileReader& filer,
                                  std::vector<ForeignList>& lists);
  // Collects the groups that the object hasn't read, and its lists. Null if there are none. Moves the filer past them.
  std::shared_ptr<const ForeignGroups> find(const OdDbObject& object, FileReader& filer, std::span<DxfItem> items,
                                            std::span<const ForeignList> lists);

 private:
  std::vector<DxfItem> withoutLists_;
};
