// Prompt for an integer within a range.
#pragma once
#include "core/text.h"

// Prints `refusal` and repeats if the answer is out of range or invalid. RTNONE after Enter: `value` is unchanged.
HostStatus askWholeNumber(const OdString& prompt, int lowest, int highest, const OdString& refusal, int& value);
