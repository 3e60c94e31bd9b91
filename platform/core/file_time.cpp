#include "core/file_time.h"

#include <cmath>

std::tm localTime(int64_t seconds) {
  const std::time_t time = seconds;
  std::tm parts{};
  localtime_r(&time, &parts);
  return parts;
}

OdString fileTimeText(int64_t seconds) {
  const std::tm t = localTime(seconds);
  return formatText(L"%04d-%02d-%02d %02d:%02d:%02d", t.tm_year + 1900, t.tm_mon + 1, t.tm_mday, t.tm_hour, t.tm_min,
                    t.tm_sec);
}

OdString fileSizeText(uint64_t size) {
  if (size < 1024) return formatText(L"%d bytes", int(size));
  double value = double(size);
  const wchar_t* const units[] = {L"KB", L"MB", L"GB", L"TB"};
  size_t unit = 0;
  for (value /= 1024; value >= 1000 && unit + 1 < std::size(units); ++unit) value /= 1024;
  const int places = value < 10 ? 2 : value < 100 ? 1 : 0;
  const double scale = std::pow(10, places);
  return formatText(places == 2   ? L"%.2f %s"
                    : places == 1 ? L"%.1f %s"
                                  : L"%.0f %s",
                    std::floor(value * scale) / scale, units[unit]);
}
