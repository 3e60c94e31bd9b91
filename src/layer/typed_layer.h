// Asks for layer names at the command line.
#pragma once
#include "core/result.h"
#include "core/text.h"

// Asks for an existing layer that doesn't belong to an external reference; "?" lists them. Returns RTNONE on Enter.
HostStatus askExistingLayer(OdString& name);
void listLayers(const OdString& pattern);
// Offers to create the layer if it doesn't exist. Returns false if cancelled.
bool askOrMakeLayer(OdString& name);
