// Asks for a layer name that is derived from the layer of the source object: identical, or with a prefix or suffix.
#pragma once
#include "core/text.h"

class CWnd;

// `marker` is the placeholder for the source layer's name in the dialog.
bool chooseLayerName(CWnd* parent, const OdString& marker, OdString& name);
