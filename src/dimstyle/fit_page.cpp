// Fit page: what is moved if there isn't enough space, and the overall scale.
#include "dimstyle/style_page.h"

namespace {

class CKvDimadjustDlg final : public StylePage {
  enum Control {
    kEither = 2688,
    kArrows = 2690,
    kText = 2689,
    kBoth = 2530,
    kTextStays = 2531,
    kNoArrows = 2532,
    kBeside = 2683,
    kOverWithLeader = 2685,
    kOver = 2681,
    kAnnotative = 2723,
    kFromLayout = 2684,
    kOverall = 2682,
    kScale = 2533,
    kScaleSpin = 2648,
    kByHand = 2686,
    kLineInside = 2687,
  };
  // DIMATFIT value for each radio button.
  static constexpr int fits[] = {3, 1, 2, 0};
  static constexpr int textStays = 4;

 public:
  explicit CKvDimadjustDlg(EditedStyle& style);

 private:
  void enableControls() override;
  int fit() const;
  void setFit(int button) const;

  void setScale(bool isOwn, double scale);
  void typedIn(int edit) override {
    const bool isByLayout = edit == kScale && values().dimscale() == 0;
    if (isByLayout && std::exchange(hasOwnScale_, false)) showAll();
  }

  bool hasOwnScale_;  // separate flag, because the user can type a scale that starts with 0
  double scale_;      // remembered while the layout determines the scale
};

CKvDimadjustDlg::CKvDimadjustDlg(EditedStyle& style)
    : StylePage(style), hasOwnScale_(values().dimscale() > 0), scale_(values().dimscale()) {
  radio({kEither, kArrows, kText, kBoth, kTextStays}, {[this] { return fit(); }, [this](int to) { setFit(to); }});
  check(kNoArrows, flag(Dim::DIMSOXD));
  radio({kBeside, kOverWithLeader, kOver}, whole(Dim::DIMTMOVE));
  check(kAnnotative, {[this] { return style_.isAnnotative; }, [this](bool on) { style_.isAnnotative = on; }});
  radio({kFromLayout, kOverall},
        {[this] { return int(hasOwnScale_); }, [this](int own) { setScale(own != 0, scale_ > 0 ? scale_ : 1); }});
  number(kScale, kScaleSpin, {kFactor, 0},
         {real(Dim::DIMSCALE).get, [this](double scale) { setScale(hasOwnScale_, scale); }});
  check(kByHand, flag(Dim::DIMUPT));
  check(kLineInside, flag(Dim::DIMTOFL));

  unused({DimStyleUse::kRadius, DimStyleUse::kDiameter}, {kTextStays});
  unused({DimStyleUse::kOrdinate, DimStyleUse::kLeader},
         {kEither, kArrows, kText, kBoth, kTextStays, kBeside, kOverWithLeader, kOver, kByHand, kLineInside});
}

int CKvDimadjustDlg::fit() const {
  return values().dimtix() ? textStays : int(std::ranges::find(fits, values().dimatfit()) - fits);
}
void CKvDimadjustDlg::setFit(int button) const {
  style_.values.setDimtix(button == textStays);
  if (button != textStays) style_.values.setDimatfit(fits[button]);
}

void CKvDimadjustDlg::setScale(bool isOwn, double scale) {
  hasOwnScale_ = isOwn;
  scale_ = scale;
  style_.values.setDimscale(isOwn ? scale : 0);
}

void CKvDimadjustDlg::enableControls() {
  enable({kAnnotative}, !style_.isOverride);
  enable({kFromLayout, kOverall}, !style_.isAnnotative);
  enable({kScale, kScaleSpin}, !style_.isAnnotative && hasOwnScale_);
}

}  // namespace

std::unique_ptr<StylePage> makeFitPage(EditedStyle& style) { return std::make_unique<CKvDimadjustDlg>(style); }
