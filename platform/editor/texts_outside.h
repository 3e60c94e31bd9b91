// A picked object may have texts that the user has filled in far away: an attribute, or what a dimension says. Those
// outside of the window are to be told, unless he sees at its edge that the object goes on there.
#pragma once
#include <optional>
#include <set>
#include <unordered_set>

#include "core/text.h"
#include "graphics/view.h"

class TextsOutside {
 public:
  TextsOutside();
  void lookAt(OdDbObjectId picked);
  OdString list() const;

 private:
  bool isInView(OdDbObjectId id);

  const OdGsView view_;
  const ViewPrism window_;
  std::optional<std::unordered_set<OdDbObjectId>> inView_;
  std::set<OdString> texts_;
};
