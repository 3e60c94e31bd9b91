// Conversion of the obsolete variables DIMUNIT and DIMFIT, which release 14 files and old scripts use. Each was
// replaced by two newer variables.
#pragma once

struct DimensionUnit {
  int format, fraction;  // DIMLUNIT, DIMFRAC
};
int dimunitOf(DimensionUnit unit);
DimensionUnit unitOfDimunit(int dimunit);

struct DimensionFit {
  int fit, movement;  // DIMATFIT, DIMTMOVE
};
int dimfitOf(DimensionFit fit);
DimensionFit fitOfDimfit(int dimfit);
