#pragma once
#include "convert/setup.h"

class CWnd;

void editConversionSetups(CWnd* parent, OdString& current);
bool editConversionSetup(CWnd* parent, ConversionSetup& setup);  // false: the user gave up
