// Whether solids were mirrored or turned together so that a view shows them from another side. A single board looks the
// same afterwards, as if it had been moved.
#pragma once
#include <optional>
#include <vector>

#include "geometry/matrix.h"

struct CornersInSpace {
  std::vector<OdGePoint3d> before, now;  // empty: not known
};

struct TurnInSpace {
  OdGeMatrix3d matrix;
  std::vector<size_t> solids;  // that it fits
  bool isSure = false;         // else they may have changed places as well
};

// The one that fits most of them. Null: there is none, or the view shows it as a flat one.
std::optional<TurnInSpace> findTurnInSpace(const std::vector<CornersInSpace>& solids, const OdGeVector3d& towardViewer);
