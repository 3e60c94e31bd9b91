#include "core/date.h"

#include <cmath>
#include <ctime>

#include "core/calendar.h"
#include "core/wintypes.h"

static OdDbDate moment(bool local) {
  timespec now{};
  clock_gettime(CLOCK_REALTIME, &now);
  tm parts{};
  if (local) localtime_r(&now.tv_sec, &parts);
  const double seconds = double(now.tv_sec) + double(local ? parts.tm_gmtoff : 0) + double(now.tv_nsec) * 1e-9;
  return {julianDayOf1970 + seconds / 86400};  // days begin at midnight here, not at noon as Julian days do
}
OdDbDate OdDbDate::now() { return moment(true); }
OdDbDate OdDbDate::nowUniversal() { return moment(false); }

// Rounded, as all time zones differ by multiples of quarter hours.
OdDbDate OdDbDate::zone() {
  constexpr double quarterHours = 96;
  return {std::round((nowUniversal() - now()).days * quarterHours) / quarterHours};
}

void OdDbDate::getTime(SYSTEMTIME& time) const {
  const double seconds = (days - julianDayOf1970) * 86400;
  const time_t whole = time_t(std::floor(seconds + 5e-4));
  tm parts{};
  gmtime_r(&whole, &parts);  // the time zone was applied when the date was made
  time = {uint16_t(parts.tm_year + 1900), uint16_t(parts.tm_mon + 1),
          uint16_t(parts.tm_wday),        uint16_t(parts.tm_mday),
          uint16_t(parts.tm_hour),        uint16_t(parts.tm_min),
          uint16_t(parts.tm_sec),         uint16_t(std::max(0L, std::lround((seconds - double(whole)) * 1000)))};
}
