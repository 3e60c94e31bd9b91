// Makes a date from year, month, day and time of day.
#pragma once
#include "core/date.h"

inline constexpr double julianDayOf1970 = 2440588;  // Julian day number of 1 January 1970

OdDbDate calendarDate(int year, int month, int day, int hour = 0, int minute = 0, double seconds = 0);
