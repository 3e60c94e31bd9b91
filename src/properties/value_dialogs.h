// Properties of selected objects that have a dialog of their own: links, hatch patterns, tolerances, masks.
#pragma once
#include "objects/property_line.h"

class CWnd;

bool hasValueDialog(const PropertyLine& line, const OdDbObjectIdArray& ids);
bool isChangedByDialogOnly(const PropertyLine& line);  // nothing can be typed
void editLinkOfBlock();                                // of the one that is being edited
// True when the dialog gave a value to be stored; some change the objects themselves.
bool askInValueDialog(const PropertyLine& line, const OdDbObjectIdArray& ids, CWnd* parent, OdString& value);
