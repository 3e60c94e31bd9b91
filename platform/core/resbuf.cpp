#include "core/resbuf.h"

OdResBuf::OdResBuf() = default;
OdResBuf::OdResBuf(int type) : type(type) {}
OdResBuf::OdResBuf(int type, Value value) : type(type), value(std::move(value)) {}
OdResBuf::OdResBuf(int type, double value) : type(type), value(value) {}
OdResBuf::OdResBuf(int type, const wchar_t* value) : type(type), value(OdString(value)) {}
OdResBuf::OdResBuf(const OdResBuf&) = default;
OdResBuf::OdResBuf(OdResBuf&&) noexcept = default;
OdResBuf& OdResBuf::operator=(const OdResBuf&) = default;
OdResBuf& OdResBuf::operator=(OdResBuf&&) noexcept = default;
OdResBuf::~OdResBuf() = default;
bool OdResBuf::operator==(const OdResBuf&) const = default;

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
