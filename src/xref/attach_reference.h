// Attaches a drawing to the current one as an external reference and inserts it.
#pragma once
#include "controls/attach_dialog.h"
#include "database/id.h"
#include "geometry/matrix.h"
#include "geometry/point.h"

class OdDbDatabase;

struct XAttachRequest {
  OdString name, path;        // name of the block, path of the file
  int pathType = kWholePath;  // see PathForm
  bool overlay = false;
  bool pointGiven = true, scaleGiven = true, rotationGiven = true;  // prompt for the values that aren't given
  OdGePoint3d point{};                                              // in UCS coordinates
  OdGeScale3d scale{};                                              // in addition to the unit conversion
  double rotation = 0;                                              // relative to the X axis of the UCS
};
// If the insertion is cancelled, a new reference is removed again. Returns RTNORM also if the file was refused with a
// message.
HostStatus attachReferenceRequest(const XAttachRequest& request);

// Path in the form that the reference stores. If there is no relative path, prints a message and returns an empty text.
OdString storedReferencePath(const OdString& path, int pathType);

struct ReferenceBlock {
  OdDbObjectId id;
  OdString name, path;
};
// References whose files exist. Null means the current drawing.
std::vector<ReferenceBlock> listExternalReferenceBlocks(const OdDbDatabase* drawing = nullptr);
