// A value of one of several types, convertible to the others.
#pragma once
#include <variant>

#include "core/color.h"

class OdGiVariant {
 public:
  enum VariantType { kUndefined, kBool, kInt, kDouble, kColor, kString };
  OdGiVariant() = default;
  OdGiVariant(bool value) : value_(value) {}
  OdGiVariant(int value) : value_(value) {}
  OdGiVariant(double value) : value_(value) {}
  OdGiVariant(const OdCmEntityColor& value) : value_(value) {}
  OdGiVariant(const OdString& value) : value_(value) {}

  VariantType type() const { return VariantType(value_.index()); }
  bool asBool() const { return asDouble() != 0; }
  int asInt() const { return int(asDouble()); }
  double asDouble() const;  // 0 for colours and for text that isn't a number
  OdCmEntityColor asColor() const;
  OdString asString() const;
  bool operator==(const OdGiVariant&) const = default;

 private:
  std::variant<std::monostate, bool, int, double, OdCmEntityColor, OdString> value_;
};
