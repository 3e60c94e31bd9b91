// The dialogs that list and edit transmittal setups.
#pragma once
#include "transmit/setup.h"
#include "transmit/setup_manager.h"

const SetupStore& transmittalSetupStore();
