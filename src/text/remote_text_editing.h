// Remote texts: what RTEXT and RTEDIT share.
#pragma once
#include "core/resbuf.h"
#include "database/id.h"

// Style, height, rotation and source, until Enter. Esc gives the old height and rotation back: RTCAN.
HostStatus editRemoteText(OdDbObjectId text);

// Text of several lines in a dialog, which names the file that they come from. False: it was cancelled, and the user
// doesn't want to keep what isn't saved yet.
bool editLinesInDialog(OdString& text, const OdString& saved, const OdString& file = {});
bool chooseRemoteTextFile(const OdString& usual, OdString& path);
HostStatus askRemoteTextStyle(OdString& name);  // Enter keeps it
HostStatus askRemoteTextHeight(const OdGePoint3d* base, double& height);
HostStatus askRemoteTextRotation(const OdGePoint3d* base, double& rotation);  // from the X axis of the UCS
void showRemoteTextStatus(const OdString& style, double height, double rotation);
