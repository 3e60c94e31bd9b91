// Makes a date from year, month, day and time of day.
#pragma once
#include "core/date.h"

OdDbDate calendarDate(int year, int month, int day, int hour = 0, int minute = 0, double seconds = 0);
