// Texts, dimensions, leaders and tolerances in .dwg files (dwg_classes.h).
#pragma once
#include "database/files/dwg_classes.h"

namespace dwg {

void tolerance(auto& f) {
  if (!f.since(OdDb::k2000)) f.int16(), f.real(), f.real();
  f.point(10), f.point(11), f.point(210), f.text(1), f.hardPointer(3);
}

void remoteText(auto& f) {
  f.point(10), f.point(210), f.real(50), f.real(40, 1), f.int16(70), f.text(1), f.hardPointer(7);
}

}
