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
};

// Tells foreign groups from those that a class makes anew with each writing, like the number of its points.
class ForeignGroupFinder {
 public:
  // What the object left unread of its groups, with the filer at their beginning; null when that is nothing.
  std::shared_ptr<const ForeignGroups> find(const OdDbObject& object, OdDbDxfFiler& filer);
  // Whether an object of the class left nothing else unread than others did that had no foreign groups.
  bool isUsual(const OdRxClass* type, std::span<const DxfItem> items) const;
  void noteUsual(const OdRxClass* type, std::span<const DxfItem> items);

 private:
  bool isOwn(const OdDbObject& object, const OdString& marker, int group);

  using Place = std::pair<OdString, int>;  // marker and group; group 100 is the marker itself
  struct Known {
    std::set<Place> own, foreign;
  };
  std::map<const OdRxClass*, Known> classes_;
  struct Unread {
    std::string marker;
    int group;
  };
  std::map<const OdRxClass*, std::vector<Unread>> usual_;
};
