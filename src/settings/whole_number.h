// Whole numbers within a range, asked for until one fits.
#pragma once
#include "core/text.h"

// RTNONE: Enter, the value stays. Whatever doesn't fit is answered with the refusal.
HostStatus askWholeNumber(const OdString& prompt, int lowest, int highest, const OdString& refusal, int& value);
