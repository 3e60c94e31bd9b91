// Properties that are edited in a separate dialog: hyperlinks, hatch patterns, tolerances, background masks.
#pragma once
#include "objects/property_line.h"

class CWnd;

bool hasValueDialog(const PropertyLine& line, const OdDbObjectIdArray& ids);
bool isChangedByDialogOnly(const PropertyLine& line);  // the value can't be typed
void editLinkOfBlock();                                // of the block being edited
// Returns true if the caller has to store `value`. Some dialogs change the objects themselves.
bool askInValueDialog(const PropertyLine& line, const OdDbObjectIdArray& ids, CWnd* parent, OdString& value);
