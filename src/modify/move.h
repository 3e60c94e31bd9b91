#pragma once
#include "app/command.h"
#include "editor/jig.h"
#include "editor/selection.h"
#include "geometry/point.h"

// MOVE. 3DMOVE runs it too, with settings of its own.
class CKvMoveCmd final : public RxCommand {
 public:
  bool highlightSelection = true;
  int jigInputControls = KvEdJig::kAcceptEnter | KvEdJig::kNoLimitsCheck | KvEdJig::kAccept3dPoints;

  int execute() override;
  HostStatus moveSelectionSet(const RxSelectSet& selection) const;  // asks for the points only; nothing is remembered

 private:
  void moveFromBasePoint(const RxSelectSet& selection, const OdGePoint3d& base);  // WCS
  void moveByDisplacement(const RxSelectSet& selection);
  // kNormal with the displacement, WCS; it stays as it was after Enter.
  int drag(const RxSelectSet& selection, const OdGePoint3d& base, const OdString& prompt,
           OdGeVector3d& displacement) const;
};

void translateSelection(const RxSelectSet& selection, const OdGeVector3d& displacement);
