// The LIST command's description of an entity: one property per line, the common ones first.
#include "core/translation.h"
#include "core/units.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/current_ucs.h"
#include "entities/entity.h"
#include "entities/facts.h"
#include "entities/viewport.h"
#include "windows/color_combo_box.h"

OdString pointText(const OdGePoint3d& point) {
  const NumberStyle style = linearStyle();
  const auto text = [&](double value) { return distanceText(value, style); };
  return L"X = " + text(point.x) + L"  Y = " + text(point.y) + L"  Z = " + text(point.z);
}

// Vectors are always shown as decimal numbers: feet and inches would be misleading.
OdString vectorText(const OdGeVector3d& vector) {
  // With LUPREC 2, a component of 0.0123 still gets four places instead of shrinking to 0.01.
  const int places = std::max(4, int(shortVariable(L"LUPREC")));
  const auto text = [&](double value) { return kvdbRToS(value, kDecimal, places); };
  return L"X = " + text(vector.x) + L"  Y = " + text(vector.y) + L"  Z = " + text(vector.z);
}

OdString yesText(bool yes) { return translatedCaption(yes ? L"Yes" : L"No"); }

OdString scaleText(double scale) {
  // The power of ten sets the places: 0.0125 has exponent -2 and gets 5, 250 has exponent 2 and
  // gets 1. Zero has no logarithm, so it is handled apart. A higher LUPREC adds places.
  const int places = scale ? std::clamp(3 - int(std::floor(std::log10(std::abs(scale)))), 0, 8) : 0;
  return kvdbRToS(scale, kDecimal, std::max(places, int(shortVariable(L"LUPREC"))));
}

// Labels stay untranslated until the output loop, because the search for the scale below compares
// them with the English words.
void OdDbEntity::list() const {
  const OdString& stored = isA()->dxfName();
  const OdString type = stored == L"BODY" ? OdString(L"SURFACE") : stored;  // as Properties calls it
  Facts facts{{L"Layer", layer()}};
  if (auto block = open<OdDbBlockTableRecord>(blockId())) {
    const bool model = equalNoCase(block->getName(), L"*Model_Space");
    facts.append({L"Space", model               ? translatedCaption(L"Model space")
                            : block->isLayout() ? translatedCaption(L"Paper space")
                                                : block->getName()});
  }
  if (objectId()) facts.append({L"Handle", handle().ascii()});
  if (!color().isByLayer()) facts.append({L"Color", colorInWords(color())});
  if (properties().linetype) facts.append({L"Linetype", linetype()});
  if (linetypeScale() != 1) facts.append({L"Linetype scale", scaleText(linetypeScale())});
  // Lineweights are in hundredths of a millimetre, so 25 prints as 0.25 mm. Negative values stand
  // for settings such as ByLayer and are left out.
  if (lineWeight() >= 0) facts.append({L"Lineweight", formatText(L"%.2f mm", int(lineWeight()) / 100.0)});
  if (transparency().isByAlpha()) facts.append({L"Transparency", formatText(L"%d", transparency().percent())});
  if (visibility() == OdDb::kInvisible) facts.append({L"Visible", yesText(false)});
  if (thickness()) facts.append({L"Thickness", kvdbRToS(thickness())});
  // Points and directions are shown in the current UCS.
  std::unique_ptr<OdDbEntity> copy;
  // Without a database there is no current UCS, and coordinates stay as they are.
  const OdGeMatrix3d toUcs = database() ? currentUcs(*database()).inverse() : OdGeMatrix3d();
  if (toUcs != OdGeMatrix3d::kIdentity) getTransformedCopy(toUcs, copy);
  // If no copy was made, the entity describes itself.
  const OdDbEntity& seen = copy ? *copy : *this;
  if (const auto* viewport = OdDbViewport::cast(this)) facts.append({L"number", formatText(L"%d", viewport->number())});
  seen.describe(facts);
  if (copy) {  // the free copy has no annotation scales, so measure those values on the original
    Facts own;
    describe(own);
    const auto isScale = [](const auto& fact) { return fact.first == L"scale" || fact.first == L"spacing"; };
    // Takes the first scale or spacing from either list and replaces just that value, so the
    // coordinates remain those of the copy.
    const auto stored = std::ranges::find_if(own, isScale), told = std::ranges::find_if(facts, isScale);
    if (stored != own.end() && told != facts.end()) told->second = stored->second;
  }
  if (seen.normal() != OdGeVector3d::kZAxis) facts.append({L"Extrusion direction", vectorText(seen.normal())});
  OdString text = L"\n" + (type.empty() ? isA()->name() : type) + L"\n";
  constexpr size_t width = 20;
  for (const auto& [label, value] : facts) {
    const OdString name = translatedCaption(label);
    // Characters above U+2E80, such as Chinese ones, count as two columns: a label of four takes 8
    // and gets 12 spaces.
    const size_t taken = name.size() + size_t(std::ranges::count_if(name, [](wchar_t c) { return c > 0x2E80; }));
    // The minimum keeps the unsigned subtraction from wrapping round when a label is wider than 20
    // columns; such a label gets no padding.
    text.append(width - std::min(width, taken), L' ');
    text += name + L": " + value + L"\n";
  }
  kvutPrintf(L"%s", text);
}
