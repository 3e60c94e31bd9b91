// Asks a command about every object that joins a selection while it runs. A part picked inside a block reference is
// copied to its place in the drawing, and the copy is selected instead; the copies live as long as the filter.
#pragma once
#include "editor/selection.h"

class RxCommand;

class CCommandSSGetFilterReactor final : public KvEdSSGetFilter {
 public:
  explicit CCommandSSGetFilterReactor(RxCommand* owner);  // stands in every document that is open now
  ~CCommandSSGetFilterReactor() override;
  void ssgetAddFilter(const SelectionSet& current, SelectionSet& added) override;
  void selectionFailed(FailedSelection method) override;

 private:
  static bool isPartOfBlock(const SelectedObject& object);
  OdDbObjectId copyOfPart(const SelectedObject& picked);  // null when it can't be copied

  RxCommand* owner_;
  OdDbObjectIdArray copiedEntities_;
  std::map<OdDbObjectId, OdDbObjectIdArray> copiedNested_;  // by block reference
};
