// Edges of a solid, rounded by FILLET and cut off by CHAMFER.
#pragma once
#include "fillet/corner_command.h"

// Both ask on from the first pick. RTNORM when the solid was changed, RTREJ when the pick hit no edge.
HostStatus filletSolid(CKvTrimAngleCmd& command, const SelectedObject& picked);
HostStatus chamferSolid(CKvTrimAngleCmd& command, const SelectedObject& picked);

// The faces or edges of a solid under a pick.
OdArray<OdDbFullSubentPath> partsUnder(const SelectedObject& picked, OdDb::SubentType type);
std::vector<int> numbersOf(const OdArray<OdDbFullSubentPath>& parts);  // as the modeller counts, from 0
constexpr Text cannotRound{8700006, L"\nThe edges cannot be rounded by so much; the solid stays as it was."};
HostStatus askFilletRadius();                                          // into FILLETRAD; Enter keeps it

// Faces or edges of solids stand out until the end of the scope.
class HighlightedParts {
 public:
  explicit HighlightedParts(const OdArray<OdDbFullSubentPath>& parts) : parts_(parts) { show(true); }
  ~HighlightedParts() { show(false); }
  HighlightedParts(const HighlightedParts&) = delete;

 private:
  void show(bool on) const;
  const OdArray<OdDbFullSubentPath> parts_;
};
