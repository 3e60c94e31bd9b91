#include "hatch/gradient_page.h"

#include "controls/enter_key.h"
#include "core/units.h"
#include "windows/color_dialog.h"

namespace {

constexpr Text invalidInput{
    21554, L"A number above zero is required for the scale and the spacing, and a number for the angle."};
constexpr int swatchIds[gradientCount] = {4919, 4900, 4901, 4902, 4903, 4904, 4905, 4906, 4907};
constexpr int shades = 999;  // positions of the slider on each side of the centre

enum Control {
  kOneColor = 12101,
  kTwoColors = 12102,
  kShade = 12103,
  kDark = 12104,
  kLight = 12105,
  kChooseColor1 = 12112,
  kChooseColor2 = 12113,
  kCentered = 12114,
  kAngle = 12115,
  kColor1 = 12117,
  kColor2 = 12118,
  kChosen = 12130,
};

}  // namespace

CKvGradientDlg::CKvGradientDlg() : CKvUiTabChildDialog(714) {
  field({kOneColor, kTwoColors}, colorCount_);
  field(kCentered, isCentered_);
  field(kAngle, gradient.angle, turn(), invalidInput);
  on(BN_CLICKED, {kOneColor, kTwoColors, kCentered}, &CKvGradientDlg::take);
  on(CBN_SELCHANGE, kAngle, &CKvGradientDlg::take);
  on(CBN_KILLFOCUS, kAngle, [this] {  // invalid input is reported when the dialog closes
    if (kvdbRawAngToF(GetDlgItemText(kAngle), kCurrentUnit, gradient.angle) == RTNORM) showGradient();
  });
  on(BN_CLICKED, {kChooseColor1, kChooseColor2}, [this](int id) { chooseColorOf(id); });
  on(STN_CLICKED, {kColor1, kColor2}, [this](int id) { chooseColorOf(id); });
  for (int id : swatchIds) on(STN_CLICKED, id, [this, id] { choose(id); });
}

void CKvGradientDlg::OnHScroll(int code, int position, CWnd* bar) {
  CKvUiTabChildDialog::OnHScroll(code, position, bar);
  gradient.luminance = (item<CSliderCtrl>(kShade).GetPos() + shades) * 0.5 / shades;
  showGradient();
}

void CKvGradientDlg::DoDataExchange(CDataExchange& exchange) {
  CKvUiTabChildDialog::DoDataExchange(exchange);
  for (int i = 0; i < gradientCount; ++i) DDX_Control(exchange, swatchIds[i], swatches_[i]);
  DDX_Control(exchange, kColor1, color1_);
  DDX_Control(exchange, kColor2, color2_);
}

BOOL CKvGradientDlg::OnInitDialog() {
  for (int degrees = 0; degrees < 360; degrees += 15) {
    item<CComboBox>(kAngle).AddString(kvdbRawAngToS(degrees * OdaPI / 180));
  }
  item<CSliderCtrl>(kShade).SetRange(-shades, shades);
  const BOOL first = CKvUiTabChildDialog::OnInitDialog();
  reload();
  return first;
}

// Enter presses the focused button, but doesn't close the dialog from this page.
BOOL CKvGradientDlg::PreTranslateMessage(MSG* message) {
  return (isEnter(*message) && !isEnterIn(*GetDlgItem(kChooseColor1), *message) &&
          !isEnterIn(*GetDlgItem(kChooseColor2), *message)) ||
         CKvUiTabChildDialog::PreTranslateMessage(message);
}

void CKvGradientDlg::reload() {
  colorCount_ = !gradient.isOneColor;
  isCentered_ = !gradient.isShifted;
  if (!m_hWnd) return;
  item<CSliderCtrl>(kShade).SetPos(int(gradient.luminance * 2 * shades) - shades);
  UpdateData(false);
  showGradient();
}

bool CKvGradientDlg::take() {
  if (!UpdateData(true)) return false;
  gradient.isOneColor = !colorCount_;
  gradient.isShifted = !isCentered_;
  showGradient();
  return true;
}

void CKvGradientDlg::showGradient() {
  ShowItems({kShade, kDark, kLight}, gradient.isOneColor);
  ShowItems({kColor2, kChooseColor2}, !gradient.isOneColor);
  color1_.showColor(gradient.color1);
  color2_.showColor(gradient.color2);
  GradientSettings sample = gradient;
  for (sample.name = 1; sample.name <= gradientCount; ++sample.name) {
    swatches_[sample.name - 1].showGradient(sample);
    swatches_[sample.name - 1].setChosen(sample.name == gradient.name);
  }
  SetDlgItemText(kChosen, gradientDescription(gradient.name - 1));
}

void CKvGradientDlg::choose(int id) {
  gradient.name = int(std::find(std::begin(swatchIds), std::end(swatchIds), id) - std::begin(swatchIds)) + 1;
  showGradient();
}

void CKvGradientDlg::chooseColorOf(int id) {
  OdCmColor& color = id == kChooseColor1 || id == kColor1 ? gradient.color1 : gradient.color2;
  if (chooseColor(color, false, {})) showGradient();
}
