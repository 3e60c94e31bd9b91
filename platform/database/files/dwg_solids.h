// Solids, regions and surfaces in .dwg files (dwg_classes.h).
#pragma once
#include "database/files/dwg_classes.h"

namespace dwg {

// The form in which the body is stored.
enum { kNoBody, kTextBody, kBinaryBody };
int body(DwgReader&), body(DwgWriter&);
void wireframe(DwgReader&), wireframe(DwgWriter&);
void secondBody(DwgReader&), secondBody(DwgWriter&);
void identifier(DwgReader&), identifier(DwgWriter&);

int solidOrRegion(auto& f) {
  f.subclass("AcDbModelerGeometry");
  const int form = body(f);
  wireframe(f), secondBody(f);
  if (f.since(OdDb::k2007) && form == kBinaryBody)
    for (int materials = f.count(); f.more(materials);) f.int32(), f.int32(), f.hardPointer();
  if (f.since(OdDb::k2013)) identifier(f);
  return form;
}

void region(auto& f) { solidOrRegion(f); }

void solid3d(auto& f) {
  if (solidOrRegion(f) == kBinaryBody && f.since(OdDb::k2007)) f.subclass("AcDb3dSolid"), f.hardOwner(350);
}

void surface(auto& f) { solidOrRegion(f), f.subclass("AcDbSurface"), f.int16(71), f.int16(72); }

// Surfaces of these types are only read; they are written as SURFACE.
void extrudedSurface(DwgReader&), loftedSurface(DwgReader&), revolvedSurface(DwgReader&), sweptSurface(DwgReader&);
void nurbSurface(DwgReader&);

}
