// A date and time, or a duration, in days: Julian day number plus the fraction of the day.
#pragma once
#include <cstdint>

struct SYSTEMTIME;

struct OdDbDate {
  double days = 0;

  static OdDbDate now();  // local time
  static OdDbDate nowUniversal();
  static OdDbDate zone();  // what universal time is ahead of local time
  int64_t julianDay() const { return int64_t(days); }
  double julianFraction() const { return days - double(julianDay()); }
  void getTime(SYSTEMTIME& time) const;
  OdDbDate operator+(OdDbDate other) const { return {days + other.days}; }
  OdDbDate operator-(OdDbDate other) const { return {days - other.days}; }
  auto operator<=>(const OdDbDate&) const = default;
};
