// Groups of a file that the class of their object doesn't know: they stay with the object and go back into files.
#pragma once
#include <memory>
#include <set>

#include "database/filer.h"

class OdDbObject;

struct ForeignGroups {
  struct Part {
    OdString marker;         // of the class that they stand in; empty before the first one
    bool isForeign = false;  // the whole class is
    OdResBufList groups;
  };
  std::vector<Part> parts;
  OdResBufList beginData, endData;  // of a block: extended data of the records around its entities
};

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

// Tells foreign groups from those that a class makes anew with each writing, like the number of its points.
class ForeignGroupFinder {
 public:
  // What the object left unread of its groups, with the filer at their beginning; null when that is nothing.
  std::shared_ptr<const ForeignGroups> find(const OdDbObject& object, OdDbDxfFiler& filer);

 private:
  bool isOwn(const OdDbObject& object, const OdString& marker, int group);

  using Place = std::pair<OdString, int>;  // marker and group; group 100 is the marker itself
  struct Known {
    std::set<Place> own, foreign;
  };
  std::map<const OdRxClass*, Known> classes_;
};
