/*
 * Converts a stored value to the type that the caller wants. Conversions to numbers, and from
 * numbers to text, go through asDouble(); a colour gives just itself or its display name.
 */
#include "graphics/variant.h"

double OdGiVariant::asDouble() const {
  struct {
    double operator()(std::monostate) const { return 0; }
    double operator()(bool v) const { return v; }
    double operator()(int v) const { return v; }
    double operator()(double v) const { return v; }
    double operator()(const OdCmEntityColor&) const { return 0; }
    // Reads the number at the start of the text: "12 mm" gives 12.
    double operator()(const OdString& v) const { return std::wcstod(v.c_str(), nullptr); }
  } asNumber;
  return std::visit(asNumber, value_);
}

OdCmEntityColor OdGiVariant::asColor() const {
  const auto* color = std::get_if<OdCmEntityColor>(&value_);
  return color ? *color : OdCmEntityColor();
}

OdString OdGiVariant::asString() const {
  if (const auto* text = std::get_if<OdString>(&value_)) return *text;
  if (const auto* color = std::get_if<OdCmEntityColor>(&value_)) return OdCmColor(*color).colorNameForDisplay();
  return type() == kUndefined ? OdString() : formatText(L"%g", asDouble());
}
