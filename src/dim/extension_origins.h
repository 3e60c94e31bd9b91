// Origins of the extension lines of a linear dimension: two points, or the ends of a selected object.
#pragma once
#include "dim/association.h"

struct ExtensionOrigins {
  OdGePoint3d first, second;  // in world coordinates
  ViewportFactor factor;
  DimAssocPointRefs references;

  // For a circle, the diameter is measured: the origins depend on the direction of the dimension.
  lmutads::PickedGeometry picked;
  OdGePoint3d center, pick;
  double radius = 0;       // 0 if it isn't a circle
  void referToDiameter();  // attaches the origins to the circle
};

// RTNORM, RTCAN, or the status of a selection that found nothing.
HostStatus getExtLineOrigins(ExtensionOrigins& origins);
// Where objects meet, a snap may refer to any of them. If one of them connects both points, attaches the dimension to
// that object.
void measureOneObject(DimAssocPointRefs& references);
// Prompts for an arc or circle to dimension its radius or diameter. False if none was selected.
bool selectArcOrCircle(lmutads::PickedGeometry& picked);
ViewportFactor viewportFactorOf(const lmutads::PickedGeometry& picked);
