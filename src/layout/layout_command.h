// What LAYOUT shares with its two larger options.
#pragma once
#include "core/result.h"
#include "core/text.h"

class OdDbBlockTableRecord;
class OdDbDatabase;

bool layoutExists(const OdString& name, const OdDbDatabase* database = nullptr);  // null: the current drawing
bool isModelTab(const OdString& name);                                            // also in the user's language
OdString lastSheet();  // the current one or the last that was

// Those of references that aren't there: where the copy finds them again, its viewports show them.
void tellLayersLeftOut(const OdDbBlockTableRecord& sheet, const OdDbBlockTableRecord& copy);

HostStatus layoutsFromTemplate();
HostStatus saveLayout();
