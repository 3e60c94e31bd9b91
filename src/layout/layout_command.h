// Functions that LAYOUT shares with its options Template and SAveas.
#pragma once
#include "core/result.h"
#include "core/text.h"

class OdDbDatabase;

bool layoutExists(const OdString& name, const OdDbDatabase* database = nullptr);  // null means the current drawing
bool isModelTab(const OdString& name);                                            // recognises the translated name, too
OdString lastLayout();  // the current layout, or the one that was current last

HostStatus layoutsFromTemplate();
HostStatus saveLayout();
