// Connects the dialogs that list and edit setups with those for conversions.
#pragma once
#include "controls/setup_manager.h"
#include "convert/setup.h"

const PresetActions& conversionPresetActions();
