// The dialogs that list and edit transmittal setups.
#pragma once
#include "transmit/setup.h"

class CWnd;

// Edits the list; the current setup may be another one, or another in content, afterwards.
void editTransmittalSetups(CWnd* parent);
bool editTransmittalSetup(CWnd* parent, TransmittalSetup& setup);  // false: the user gave up
