// The dialogs that list and edit transmittal setups.
#pragma once
#include "controls/setup_manager.h"
#include "transmit/setup.h"

// `sheetSet` is the data file of the sheet set that the setups are for; empty for drawings.
PresetActions transmittalPresetActions(const OdString& sheetSet = {});
// Asks for a sheet set and copies setups from there. Returns the name of the last copy; empty if there is none.
OdString importTransmittalSetups(CWnd* parent, const OdString& sheetSet);
