#include "annotation/viewport_factor.h"

#include "annotation/dimension.h"
#include "annotation/dimension_association.h"
#include "database/styles/dimension_style.h"
#include "database/symbol_tables.h"
#include "entities/viewport.h"

namespace {

constexpr const wchar_t *ofViewport = L"ACAD_DIMASSOC_CALC_DIMLFAC", *product = L"ACAD_DIMASSOC_DIMLFAC",
                        *ofUser = L"ACAD_DIMASSOC_OVERRIDDEN_DIMLFAC";  // applications, each with one number

std::optional<double> stored(const OdDbDimension& dimension, const wchar_t* application) {
  const OdResBufList data = dimension.xData(application);
  return data.empty() || data.back().type != 1040 ? std::nullopt : std::optional(data.back().real());
}

bool areEqual(double a, double b) { return std::abs(a - b) <= 1e-9 * std::abs(a); }

// Whether DIMLFAC contains this factor. Otherwise the user has set it.
bool isApplied(const OdDbDimension& dimension, double factor) {
  const auto style = open<OdDbDimStyleTableRecord>(dimension.dimensionStyle());
  const double all = dimension.dimlfac();
  return areEqual(all, stored(dimension, product).value_or(0)) || (style && areEqual(all, style->dimlfac() * factor));
}

}  // namespace

std::optional<double> storedViewportFactor(const OdDbDimension& dimension) { return stored(dimension, ofViewport); }

std::optional<double> viewportFactor(const OdDbDimension& dimension) {
  const auto association = open<OdDbDimAssoc>(kvdbGetDimAssocId(&dimension));
  const auto viewport = open<OdDbViewport>(association ? association->viewport() : OdDbObjectId());
  return viewport ? -1 / viewport->customScale() : storedViewportFactor(dimension);
}

double ownLengthFactor(const OdDbDimension& dimension) {
  const std::optional<double> applied = storedViewportFactor(dimension),
                              factor = applied ? applied : viewportFactor(dimension);
  return factor && isApplied(dimension, *factor) ? dimension.dimlfac() / *factor : dimension.dimlfac();
}

void applyViewportFactor(OdDbDimension& dimension, double factor) {
  const double own = ownLengthFactor(dimension);
  dimension.setDimlfac(own * factor);
  const std::pair<const wchar_t*, double> values[] = {
      {ofViewport, factor}, {product, own * factor}, {ofUser, own == 1 ? 0 : own}};
  for (const auto& [application, value] : values) {
    if (stored(dimension, application)) continue;
    registerApplication(dimension.dimensionStyle().database(), application);
    dimension.setXData({{1001, application}, {1040, value}});
  }
}

void updateViewportFactor(OdDbDimension& dimension, double factor) {
  const double before = storedViewportFactor(dimension).value_or(0);
  if (before == 0 || areEqual(before, factor) || !isApplied(dimension, before)) return;
  const double changed = dimension.dimlfac() * factor / before;
  dimension.setDimlfac(changed);
  dimension.setXData({{1001, ofViewport}, {1040, factor}});
  dimension.setXData({{1001, product}, {1040, changed}});
}
