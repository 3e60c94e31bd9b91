// Symbols and Arrows page: arrowheads, centre marks, arc length symbol, dimension breaks and jogs.
#include "block/block_combo_boxes.h"
#include "dimstyle/style_page.h"

namespace {

class CKvDimarrowsDlg final : public StylePage {
  enum Control {
    kFirst = 2527,
    kSecond = 2528,
    kLeader = 2677,
    kSize = 2529,
    kSizeSpin = 2644,
    kNoMark = 2702,
    kMark,
    kLine,
    kMarkSize = 2676,
    kMarkSizeSpin = 2643,
    kBreakSize = 2721,
    kBreakSizeSpin = 2563,
    kSignBefore = 2699,
    kSignAbove = 2698,
    kNoSign = 2700,
    kJogAngle = 2709,
    kJogHeight = 2719,
    kJogHeightSpin = 2720,
  };

 public:
  explicit CKvDimarrowsDlg(EditedStyle& style);

 private:
  void arrow(int box, const Access<OdDbObjectId>& value);
  void enableControls() override;
  void setArrows(OdDbObjectId first, OdDbObjectId second) const;
  OdDbObjectId arrowAt(int end) const {
    return values().dimsah() ? end ? values().dimblk2() : values().dimblk1() : values().dimblk();
  }
  void markCenters(int kind, double size);

  // Stored separately, so that the kind is kept while the user types a size that starts with 0, and the size while
  // there is no mark.
  enum MarkKind { kNone, kMarks, kLines };
  int markKind_;
  double markSize_;
};

CKvDimarrowsDlg::CKvDimarrowsDlg(EditedStyle& style)
    : StylePage(style),
      markKind_(values().dimcen() == 0  ? kNone
                : values().dimcen() > 0 ? kMarks
                                        : kLines),
      markSize_(std::abs(values().dimcen())) {
  constexpr Numbers length{kDistance, 0};
  // The second arrowhead follows the first one until it is chosen separately.
  arrow(kFirst, {[this] { return arrowAt(0); },
                 [this](OdDbObjectId id) { setArrows(id, arrowAt(0) == arrowAt(1) ? id : arrowAt(1)); }});
  arrow(kSecond, {[this] { return arrowAt(1); }, [this](OdDbObjectId id) { setArrows(arrowAt(0), id); }});
  arrow(kLeader, idOf(Dim::DIMLDRBLK));
  number(kSize, kSizeSpin, length, real(Dim::DIMASZ));
  radio({kNoMark, kMark, kLine},
        {[this] { return markKind_; }, [this](int kind) { markCenters(kind, markSize_ > 0 ? markSize_ : 0.09); }});
  number(kMarkSize, kMarkSizeSpin, length,
         {[this] { return std::abs(values().dimcen()); }, [this](double size) { markCenters(markKind_, size); }});
  number(kBreakSize, kBreakSizeSpin, length,
         {[this] { return style_.breakSize; }, [this](double size) { style_.breakSize = size; }});
  radio({kSignBefore, kSignAbove, kNoSign}, whole(Dim::DIMARCSYM));
  number(kJogAngle, 0, {kAngle, OdaPI / 36, OdaPI2}, real(Dim::DIMJOGANG));
  number(kJogHeight, kJogHeightSpin, {kFactor, 0},
         {[this] { return style_.jogHeight; }, [this](double height) { style_.jogHeight = height; }});

  unused({DimStyleUse::kLinear, DimStyleUse::kAngular, DimStyleUse::kRadius, DimStyleUse::kDiameter,
          DimStyleUse::kOrdinate},
         {kLeader});
  unused({DimStyleUse::kLinear, DimStyleUse::kAngular, DimStyleUse::kOrdinate, DimStyleUse::kLeader},
         {kNoMark, kMark, kLine, kMarkSize, kMarkSizeSpin});
  unused({DimStyleUse::kRadius, DimStyleUse::kOrdinate, DimStyleUse::kLeader}, {kFirst});
  unused({DimStyleUse::kOrdinate, DimStyleUse::kLeader}, {kSecond});
}

void CKvDimarrowsDlg::arrow(int box, const Access<OdDbObjectId>& value) {
  listOf<CKvUiCmdArrowHeadComboBox, OdDbObjectId>(
      box, value,
      [](CKvUiCmdArrowHeadComboBox& list, const OdDbObjectId& id) {
        const auto block = open<OdDbSymbolTableRecord>(id);
        list.selectArrowByName(block ? block->getName() : OdString());
      },
      [](const CKvUiCmdArrowHeadComboBox& list) { return list.selectedArrowBlockId(); })
      .SetUseOrigin2(true);
}

void CKvDimarrowsDlg::enableControls() {
  enable({kMarkSize, kMarkSizeSpin}, markKind_ != kNone);
  // Overrides can't contain these settings.
  enable({kBreakSize, kBreakSizeSpin, kJogHeight, kJogHeightSpin}, !style_.isOverride);
}

// Ticks would replace the arrowheads, so removes them and uses their size for the arrowheads.
void CKvDimarrowsDlg::setArrows(OdDbObjectId first, OdDbObjectId second) const {
  OdDbDimStyleTableRecord& style = style_.values;
  const bool isSame = first == second;
  if (style.dimtsz() > 0) {
    style.setDimasz(style.dimtsz());
    style.setDimtsz(0);
  }
  style.setValue(Dim::DIMBLK, isSame ? first : OdDbObjectId());
  style.setValue(Dim::DIMBLK1, isSame ? OdDbObjectId() : first);
  style.setValue(Dim::DIMBLK2, isSame ? OdDbObjectId() : second);
  style.setDimsah(!isSame);
}

void CKvDimarrowsDlg::markCenters(int kind, double size) {
  markKind_ = kind;
  markSize_ = size;
  style_.values.setDimcen(kind == kNone ? 0 : kind == kMarks ? size : -size);
}

}  // namespace

std::unique_ptr<StylePage> makeArrowsPage(EditedStyle& style) { return std::make_unique<CKvDimarrowsDlg>(style); }
