#include "core/resbuf.h"

int64_t OdResBuf::integer(int64_t fallback) const {
  if (auto* i = std::get_if<int64_t>(&value)) return *i;
  if (auto* d = std::get_if<double>(&value); d && std::abs(*d) < 9e18 && *d == std::floor(*d)) return int64_t(*d);
  return fallback;
}
double OdResBuf::real(double fallback) const {
  if (auto* d = std::get_if<double>(&value)) return *d;
  if (auto* i = std::get_if<int64_t>(&value)) return double(*i);
  return fallback;
}
OdGePoint3d OdResBuf::point() const {
  auto* p = std::get_if<OdGePoint3d>(&value);
  return p ? *p : OdGePoint3d();
}
OdString OdResBuf::text() const {
  auto* s = std::get_if<OdString>(&value);
  return s ? *s : OdString();
}
ads_name OdResBuf::name() const {
  auto* n = std::get_if<ads_name>(&value);
  return n ? *n : ads_name();
}
