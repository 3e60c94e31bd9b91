#pragma once
#include "app/command.h"
#include "editor/jig.h"
#include "editor/selection.h"
#include "geometry/point.h"

// MOVE. Also used by 3DMOVE with other settings.
class CKvMoveCmd final : public RxCommand {
 public:
  bool highlightSelection = true;
  int jigInputControls = KvEdJig::kAcceptEnter | KvEdJig::kNoLimitsCheck | KvEdJig::kAccept3dPoints;

  int execute() override;
  // Asks for the points only, and doesn't store the displacement.
  HostStatus moveSelectionSet(const RxSelectSet& selection) const;

 private:
  void moveFromBasePoint(const RxSelectSet& selection, const OdGePoint3d& base);  // WCS
  void moveByDisplacement(const RxSelectSet& selection);
  // Returns kNormal and the displacement (WCS); kNull for Enter leaves it unchanged.
  int drag(const RxSelectSet& selection, const OdGePoint3d& base, const OdString& prompt,
           OdGeVector3d& displacement) const;
};

void translateSelection(const RxSelectSet& selection, const OdGeVector3d& displacement);
