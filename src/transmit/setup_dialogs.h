// The dialogs that list and edit transmittal setups.
#pragma once
#include "controls/setup_manager.h"
#include "transmit/setup.h"

const PresetActions& transmittalPresetActions();
