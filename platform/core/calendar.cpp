#include "core/calendar.h"

#include <ctime>

OdDbDate calendarDate(int year, int month, int day, int hour, int minute, double seconds) {
  tm parts{};
  parts.tm_year = year - 1900;
  parts.tm_mon = month - 1;
  parts.tm_mday = day;
  parts.tm_hour = hour;
  parts.tm_min = minute;
  return {julianDayOf1970 + (double(timegm(&parts)) + seconds) / 86400};
}
