// A drawing becomes a reference of the current one, and gets its place there.
#pragma once
#include "controls/attach_dialog.h"
#include "database/id.h"
#include "geometry/matrix.h"
#include "geometry/point.h"

class OdDbDatabase;

struct XAttachRequest {
  OdString name, path;        // of the block, of the file
  int pathType = kWholePath;  // a PathForm
  bool overlay = false;
  bool pointGiven = true, scaleGiven = true, rotationGiven = true;  // the user is asked for the others
  OdGePoint3d point{};                                              // UCS
  OdGeScale3d scale{};                                              // beside the units
  double rotation = 0;                                              // from the X axis of the UCS
};
// Nothing stays of a new reference that isn't placed. RTNORM also after a refusal, which is told.
HostStatus attachReferenceRequest(const XAttachRequest& request);

// As the reference keeps it. Empty, after a message, when there is no relative path.
OdString storedReferencePath(const OdString& path, int pathType);

struct ReferenceBlock {
  OdDbObjectId id;
  OdString name, path;
};
// Those whose files are there. Null: the current drawing.
std::vector<ReferenceBlock> listExternalReferenceBlocks(const OdDbDatabase* drawing = nullptr);
