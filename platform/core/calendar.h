// A moment by its parts, as people and files write it.
#pragma once
#include "core/date.h"

OdDbDate calendarDate(int year, int month, int day, int hour = 0, int minute = 0, double seconds = 0);
