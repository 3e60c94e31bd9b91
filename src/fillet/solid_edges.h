// FILLET and CHAMFER for edges of solids.
#pragma once
#include "fillet/corner_command.h"

// Both start with the first pick and ask for the rest. RTNORM if the solid was changed, RTREJ if the pick hit no edge.
HostStatus filletSolid(CKvTrimAngleCmd& command, const SelectedObject& picked);
HostStatus chamferSolid(CKvTrimAngleCmd& command, const SelectedObject& picked);

// The faces or edges at the picked point.
OdArray<OdDbFullSubentPath> partsUnder(const SelectedObject& picked, OdDb::SubentType type);
std::vector<int> numbersOf(const OdArray<OdDbFullSubentPath>& parts);  // indexes for the modeller, from 0
constexpr Text cannotRound{0, L"\nThe edges cannot be rounded by so much; the solid stays as it was."};
HostStatus askFilletRadius();  // sets FILLETRAD; Enter keeps it

// RAII guard: highlights faces or edges of solids.
class HighlightedParts {
 public:
  explicit HighlightedParts(const OdArray<OdDbFullSubentPath>& parts) : parts_(parts) { show(true); }
  ~HighlightedParts() { show(false); }
  HighlightedParts(const HighlightedParts&) = delete;

 private:
  void show(bool on) const;
  const OdArray<OdDbFullSubentPath> parts_;
};
