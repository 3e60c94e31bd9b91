// Precision for numbers in edit fields and default values: a height of 2.5 must never be offered as 3.
#pragma once

// The drawing's precision, or more if it would hide part of the value: all decimals of a typed number, up to two more
// for a calculated one.
int neededPrecision(double value, int unit = -1);
