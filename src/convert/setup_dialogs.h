#pragma once
#include "convert/setup.h"
#include "transmit/setup_manager.h"

const SetupStore& conversionSetupStore();
