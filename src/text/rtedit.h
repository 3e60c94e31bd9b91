// Functions shared by RTEXT and RTEDIT for remote text, whose content is in a file or comes from an expression.
#pragma once
#include "core/resbuf.h"
#include "database/id.h"

// Asks for changes of style, height, rotation and source until Enter. Esc restores height and rotation and returns
// RTCAN.
HostStatus editRemoteText(OdDbObjectId text);

// Edits multiline text in a dialog, whose title contains the name of the source file. Returns false if the user cancels
// and discards the changes since `saved`.
bool editLinesInDialog(OdString& text, const OdString& saved, const OdString& file = {});
bool chooseRemoteTextFile(const OdString& usual, OdString& path);
HostStatus askRemoteTextStyle(OdString& name);  // Enter keeps the current one
HostStatus askRemoteTextHeight(const OdGePoint3d* base, double& height);
HostStatus askRemoteTextRotation(const OdGePoint3d* base, double& rotation);  // relative to the UCS X axis
void showRemoteTextStatus(const OdString& style, double height, double rotation);
