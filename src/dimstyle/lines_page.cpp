// Lines page: dimension lines and extension lines.
#include "dimstyle/style_page.h"

namespace {

class CKvDimlinesDLg final : public StylePage {
  enum Control {
    kColor = 2517,
    kLinetype = 2522,
    kWeight = 2518,
    kBeyondTicks = 2519,
    kBeyondTicksSpin = 2639,
    kSpacing = 2520,
    kSpacingSpin = 2640,
    kNoLine1 = 2521,
    kNoLine2 = 2523,
    kExtensionColor = 2506,
    kExtensionLinetype1 = 2527,
    kExtensionLinetype2 = 2528,
    kExtensionWeight = 2524,
    kNoExtension1 = 2525,
    kNoExtension2 = 2526,
    kBeyondLine = 2501,
    kBeyondLineSpin = 2641,
    kOffset = 2503,
    kOffsetSpin = 2642,
    kIsFixed = 2705,
    kLength = 2694,
    kLengthSpin = 2696,
  };

 public:
  explicit CKvDimlinesDLg(EditedStyle& style);

 private:
  void enableControls() override;
  bool hasTicks() const;
  Access<bool> extensionHidden(Dim which);
};

CKvDimlinesDLg::CKvDimlinesDLg(EditedStyle& style) : StylePage(style) {
  constexpr Numbers length{kDistance, 0};
  color(kColor, colorOf(Dim::DIMCLRD));
  linetype(kLinetype, idOf(Dim::DIMLTYPE));
  lineweight(kWeight, whole(Dim::DIMLWD));
  number(kBeyondTicks, kBeyondTicksSpin, length, real(Dim::DIMDLE));
  number(kSpacing, kSpacingSpin, length, real(Dim::DIMDLI));
  check(kNoLine1, flag(Dim::DIMSD1));
  check(kNoLine2, flag(Dim::DIMSD2));
  color(kExtensionColor, colorOf(Dim::DIMCLRE));
  linetype(kExtensionLinetype1, idOf(Dim::DIMLTEX1));
  linetype(kExtensionLinetype2, idOf(Dim::DIMLTEX2));
  lineweight(kExtensionWeight, whole(Dim::DIMLWE));
  check(kNoExtension1, extensionHidden(Dim::DIMSE1));
  check(kNoExtension2, extensionHidden(Dim::DIMSE2));
  number(kBeyondLine, kBeyondLineSpin, length, real(Dim::DIMEXE));
  number(kOffset, kOffsetSpin, length, real(Dim::DIMEXO));
  check(kIsFixed, flag(Dim::DIMFXLON));
  number(kLength, kLengthSpin, length, real(Dim::DIMFXL));

  unused({DimStyleUse::kRadius, DimStyleUse::kDiameter},
         {kBeyondTicks, kBeyondTicksSpin, kSpacing, kSpacingSpin, kBeyondLine, kBeyondLineSpin, kOffset, kOffsetSpin,
          kNoExtension2, kIsFixed, kLength, kLengthSpin});
  unused({DimStyleUse::kOrdinate}, {kColor, kWeight, kLinetype, kBeyondTicks, kBeyondTicksSpin, kNoLine1, kNoLine2,
                                    kBeyondLine, kBeyondLineSpin});
  unused({DimStyleUse::kLeader},
         {kBeyondTicks, kBeyondTicksSpin, kSpacing, kSpacingSpin, kNoLine1, kNoLine2, kNoExtension1, kNoExtension2,
          kBeyondLine, kBeyondLineSpin, kOffset, kOffsetSpin, kIsFixed, kLength, kLengthSpin, kExtensionColor,
          kExtensionWeight, kExtensionLinetype1, kExtensionLinetype2});
}

// Ordinate dimensions have a single extension line, so both settings change together.
LivePage::Access<bool> CKvDimlinesDLg::extensionHidden(Dim which) {
  const auto write = [this, which](bool hidden) {
    flag(which).set(hidden);
    if (use_ == DimStyleUse::kOrdinate) {
      flag(Dim::DIMSE1).set(hidden);
      flag(Dim::DIMSE2).set(hidden);
    }
  };
  return {flag(which).get, write};
}

// The dimension line can only extend beyond the extension lines with these arrowheads.
bool CKvDimlinesDLg::hasTicks() const {
  const OdString names[] = {values().getDimblk(), values().getDimblk1(), values().getDimblk2()};
  constexpr const wchar_t* ticks[] = {L"ArchTick", L"Oblique", L"Integral", L"None"};
  return values().dimtsz() > 0 || std::ranges::any_of(names, [&](const OdString& name) {
           return std::ranges::any_of(ticks, [&](const wchar_t* tick) { return equalNoCase(name, tick); });
         });
}

void CKvDimlinesDLg::enableControls() {
  enable({kBeyondTicks, kBeyondTicksSpin}, hasTicks());
  enable({kColor, kLinetype, kWeight}, !(values().dimsd1() && values().dimsd2()));
  const bool isRound = use_ == DimStyleUse::kRadius || use_ == DimStyleUse::kDiameter;
  const bool hasExtensions = !(values().dimse1() && (values().dimse2() || isRound));
  enable({kExtensionColor, kExtensionLinetype1, kExtensionLinetype2, kExtensionWeight, kBeyondLine, kBeyondLineSpin,
          kOffset, kOffsetSpin, kIsFixed},
         hasExtensions);
  enable({kLength, kLengthSpin}, hasExtensions && values().dimfxlenOn());
}

}  // namespace

std::unique_ptr<StylePage> makeLinesPage(EditedStyle& style) { return std::make_unique<CKvDimlinesDLg>(style); }
