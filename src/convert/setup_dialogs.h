#pragma once
#include "controls/setup_manager.h"
#include "convert/setup.h"

const SetupStore& conversionSetupStore();
