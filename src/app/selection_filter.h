// Lets a command reject objects while the user selects them (RxCommand::rejectSelectedObject). If the user picks a part
// of a block reference, a copy of that part is added to the drawing and selected instead; the copies are deleted with
// the filter.
#pragma once
#include "editor/selection.h"

class RxCommand;

class CCommandSSGetFilterReactor final : public KvEdSSGetFilter {
 public:
  explicit CCommandSSGetFilterReactor(RxCommand* owner);  // installed in all documents open at this time
  ~CCommandSSGetFilterReactor() override;
  void ssgetAddFilter(const SelectionSet& current, SelectionSet& added) override;
  void selectionFailed(FailedSelection method) override;

 private:
  static bool isPartOfBlock(const SelectedObject& object);
  OdDbObjectId copyOfPart(const SelectedObject& picked);  // null if the part can't be copied

  RxCommand* owner_;
  OdDbObjectIdArray copiedEntities_;
  std::map<OdDbObjectId, OdDbObjectIdArray> copiedNested_;  // by block reference
};
