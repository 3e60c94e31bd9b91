// The dialogs that list and edit transmittal setups.
#pragma once
#include "transmit/setup.h"
#include "transmit/setup_manager.h"

const SetupStore& transmittalSetupStore();
// Edits the list; the current setup may be another one, or another in content, afterwards.
void editTransmittalSetups(CWnd* parent);
