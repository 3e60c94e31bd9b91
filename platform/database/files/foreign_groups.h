// Groups of a file that the class of their object doesn't know: they stay with the object and go back into files.
#pragma once
#include <memory>
#include <set>

#include "database/filer.h"

class FileReader;
class OdDbObject;

struct ForeignGroups {
  struct Part {
    OdString marker;      // of the class that they stand in; empty before the first one
    OdResBufList groups;  // among its own
    OdResBufList others;  // lists between braces, and whole classes that follow it, from their markers on
  };
  std::vector<Part> parts;          // one for each class that was read
  OdResBufList beginData, endData;  // of a block: extended data of the records around its entities
  size_t memory() const;  // of the parts, roughly
};

// In our own files begins a list with a number: objects with the same one share their foreign groups, which stand with
// the first.
extern const OdResBuf sharedForeignGroups;

// Between braces (102 {NAME … 102 }) other programs keep what they like. No class sees it: it could take it for its
// own.
struct ForeignList {
  size_t place;  // among the groups of the object that are left
  OdResBufList groups;
};
std::vector<std::span<DxfItem>> foreignLists(std::span<DxfItem> items);  // of an object, with their braces

// What objects of each class left unread that had no foreign groups: the next ones with nothing else have none either.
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

// Tells foreign groups from those of an object's own classes.
class ForeignGroupFinder {
 public:
  // The groups of an object but for the lists, valid until the next one. A class that keeps whatever it has keeps its
  // lists, too.
  std::span<DxfItem> withoutLists(std::span<DxfItem> items, bool keepsAll, FileReader& filer,
                                  std::vector<ForeignList>& lists);
  // What the object left unread of its groups, and the lists that stood among them; null when that is nothing. The
  // filer goes on behind them.
  std::shared_ptr<const ForeignGroups> find(const OdDbObject& object, FileReader& filer, std::span<DxfItem> items,
                                            std::span<const ForeignList> lists);

 private:
  std::vector<DxfItem> withoutLists_;
};
