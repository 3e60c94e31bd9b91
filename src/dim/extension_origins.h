// Where the extension lines of a linear dimension start: two points, or the ends of a selected object.
#pragma once
#include "dim/association.h"

struct ExtensionOrigins {
  OdGePoint3d first, second;  // WCS
  ViewportFactor factor;
  DimAssocPointRefs references;

  // A circle is measured across: the origins are chosen by the direction of the dimension.
  lmutads::PickedGeometry picked;
  OdGePoint3d center, pick;
  double radius = 0;       // 0: no circle
  void referToDiameter();  // attaches the origins to the circle
};

// RTNORM, RTCAN, or the status of a selection that found nothing.
HostStatus getExtLineOrigins(ExtensionOrigins& origins);
// Where walls meet a snap may name either. One that was named and ends at the other point, too, is what is measured.
void measureOneObject(DimAssocPointRefs& references);
// One arc or circle, for radii and diameters. False: none.
bool selectArcOrCircle(lmutads::PickedGeometry& picked);
ViewportFactor viewportFactorOf(const lmutads::PickedGeometry& picked);
