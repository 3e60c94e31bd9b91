// DIMUNIT and DIMFIT: in files of release 14 and for old scripts each is one number for what two variables hold today.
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
