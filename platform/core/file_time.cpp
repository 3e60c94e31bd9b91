#include "core/file_time.h"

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
