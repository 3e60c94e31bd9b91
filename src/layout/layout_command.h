// What LAYOUT shares with its two larger options.
#pragma once
#include "core/result.h"
#include "core/text.h"

class OdDbDatabase;

bool layoutExists(const OdString& name, const OdDbDatabase* database = nullptr);  // null: the current drawing
bool isModelTab(const OdString& name);                                            // also in the user's language
OdString lastSheet();  // the current one or the last that was

HostStatus layoutsFromTemplate();
HostStatus saveLayout();
