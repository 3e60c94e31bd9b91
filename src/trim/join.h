// JOIN: several objects become one. The first answer decides what is asked next; each kind of source has its own file.
#pragma once
#include "core/translation.h"
#include "editor/selection.h"

class OdDbEntity;
class RxCommand;

namespace joining {

// Several objects, or one source and then what is to be joined to it. RTNORM when something was asked and done.
HostStatus joinLines(OdDbObjectId base, OdDbObjectIdArray others);  // no others: they are asked for
HostStatus joinArcs(OdDbObjectId base, OdDbObjectIdArray others);   // circular ones
HostStatus joinEllipticalArcs(OdDbObjectId base, OdDbObjectIdArray others);
HostStatus joinToPolyline(OdDbObjectId source);
HostStatus joinTo3dPolyline(OdDbObjectId source);
HostStatus joinToSpline(OdDbObjectId source);
HostStatus joinChain(const OdDbObjectIdArray& objects);  // open curves that meet at their ends

// One selection without the pick-first set. The filter holds entity types: "LINE", "SPLINE,HELIX".
OdDbObjectIdArray askForObjects(const OdString& mode, const Text& prompt, const wchar_t* types);

}  // namespace joining
