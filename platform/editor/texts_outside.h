// A pick may take along texts that the user has filled in far away, in an attribute, a dimension or a group. Those
// outside of the window are to be told, unless he sees at its edge that what he picked goes on there.
#pragma once
#include <optional>
#include <set>
#include <unordered_set>

#include "core/text.h"
#include "graphics/view.h"

class TextsOutside {
 public:
  TextsOutside();
  void lookAt(const OdDbObjectIdArray& whole);  // what a pick takes as one
  OdString list() const;

 private:
  bool isInView(OdDbObjectId id);

  const OdGsView view_;
  const ViewPrism window_;
  std::optional<std::unordered_set<OdDbObjectId>> inView_;
  std::set<OdString> texts_;
};
