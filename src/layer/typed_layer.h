// Layers given by their names at the command line.
#pragma once
#include "core/result.h"
#include "core/text.h"

// One layer that exists and isn't from an external reference; "?" lists them. RTNONE on Enter.
HostStatus askExistingLayer(OdString& name);
void listLayers(const OdString& pattern);
// Any name; one that no layer has becomes a new one after a question. False when the user gave up.
bool askOrMakeLayer(OdString& name);
