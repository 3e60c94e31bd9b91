// A layer name made from that of the source object: as it is, or with text before or after it.
#pragma once
#include "core/text.h"

class CWnd;

// The marker stands for the name of the source's layer.
bool chooseLayerName(CWnd* parent, const OdString& marker, OdString& name);
