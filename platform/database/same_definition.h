// Whether two definitions mean the same, mostly those that two drawings have under one name. All counts that files
// would hold of them, and of the nameless things that they need. Of what they need by name the name alone counts: that
// is a definition of its own.
#pragma once
#include <map>

#include "database/object.h"

class SameDefinitions {
 public:
  SameDefinitions();
  ~SameDefinitions();
  bool areSame(OdDbObjectId one, OdDbObjectId other);
  bool areSame(const OdDbObject& one, const OdDbObject& other);

 private:
  struct Pair {
    OdDbObjectId one, other;
    std::vector<size_t> neededBy;
    bool differs = false;
  };
  struct Texts;
  bool isSettledAs(size_t place);
  size_t placeOf(OdDbObjectId one, OdDbObjectId other);
  bool compare(size_t place, const OdDbObject& one, const OdDbObject& other);
  void spreadDifference(size_t place);

  std::vector<Pair> pairs_;  // each once, however many need it
  std::map<std::pair<OdDbObjectId, OdDbObjectId>, size_t> places_;
  size_t compared_ = 0;  // of these
  const std::unique_ptr<Texts> told_;
};

// A text or table with the codes of its fields in place of what they came to, and what these refer to. Null: it has
// none. Set by the library that knows fields.
extern std::unique_ptr<OdDbObject> (*withFieldCodes)(const OdDbObject& text, std::vector<OdDbObjectId>& objects);
