// For numbers that are shown to be changed or taken over: a height of 2.5 is never offered as 3.
#pragma once

// The drawing's precision, or up to two decimals more where that would hide a part of the value.
int neededPrecision(double value, int unit = -1);
