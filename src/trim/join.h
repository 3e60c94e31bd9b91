// JOIN: combines several objects into one. The type of the source object determines the prompts; each type has its own
// file.
#pragma once
#include "core/translation.h"
#include "editor/selection.h"

class OdDbEntity;
class OdDbLine;
class RxCommand;

namespace joining {

// These join several objects, or a source object with others that the user selects. They return RTNORM if the command
// has done its work.
HostStatus joinLines(OdDbObjectId base, OdDbObjectIdArray others);  // asks for other lines if `others` is empty
HostStatus joinArcs(OdDbObjectId base, OdDbObjectIdArray others);   // circular arcs
HostStatus joinEllipticalArcs(OdDbObjectId base, OdDbObjectIdArray others);
HostStatus joinToPolyline(OdDbObjectId source);
HostStatus joinTo3dPolyline(OdDbObjectId source);
HostStatus joinToSpline(OdDbObjectId source);
// Joins open curves with common end points. If there are none, joins those that continue each other across gaps.
HostStatus joinChain(const OdDbObjectIdArray& objects);

// Whether both are on the same straight line, circle or ellipse.
bool continues(OdDbObjectId base, OdDbObjectId other);
bool isOnLine(const OdDbLine& base, const OdDbLine& other);

// Asks for one selection and ignores preselected objects. `types` contains DXF names, for example "SPLINE,HELIX".
OdDbObjectIdArray askForObjects(const OdString& mode, const Text& prompt, const wchar_t* types);

}  // namespace joining
