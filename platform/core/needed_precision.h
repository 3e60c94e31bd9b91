// Precision for numbers in edit fields and default values: a height of 2.5 must never be offered as 3.
#pragma once

// The drawing's precision, or up to two decimals more if it would hide part of the value.
int neededPrecision(double value, int unit = -1);
