#include "hatch/pattern_page.h"

#include "annotation/hatch.h"
#include "core/profile.h"
#include "core/units.h"
#include "core/variables.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/input.h"
#include "editor/views.h"
#include "entities/viewport.h"
#include "hatch/pattern_palette.h"
#include "windows/message_box.h"

namespace {

constexpr Text types[] = {{21680, L"预定义"}, {21681, L"用户定义"}, {21682, L"自定义"}};
constexpr int patternTypes[] = {OdDbHatch::kPreDefined, OdDbHatch::kUserDefined, OdDbHatch::kCustomDefined};
constexpr Text corners[] = {{21675, L"左下"}, {21676, L"右下"}, {21677, L"右上"}, {21678, L"左上"}, {21679, L"正中"}};
constexpr Text useCurrent{43125, L"使用当前项"}, none{43126, L"无"};
constexpr Text invalidInput{21554, L"无效输入"}, noPattern{27474, L"未选择任何自定义图案"};
constexpr Text askOrigin{21640, L"\n选择点:"};
constexpr double penWidths[] = {0.13, 0.18, 0.25, 0.35, 0.5, 0.7, 1, 1.4, 2};

enum Control {
  kType = 1201,
  kScale = 12014,
  kAngle = 12015,
  kPattern = 12021,
  kPatternPalette = 12022,
  kCustom = 12024,
  kCustomPalette = 12025,
  kPenWidth = 12026,
  kDouble = 12031,
  kSwatch = 12032,
  kSpacing = 12040,
  kInPaperUnits = 12092,
  kUseCurrent = 12173,
  kSpecified = 12174,
  kFromExtents = 12175,
  kCorner = 12176,
  kStore = 12177,
  kPickOrigin = 12180,
  kColor = 12192,
  kBackground = 12193,
};

double paperUnits() {
  auto viewport = open<OdDbViewport>(kvedGetCurViewportObjectId());
  return viewport && viewport->customScale() > 0 ? 1 / viewport->customScale() : 1;
}

// The patterns that were used last stand above the others.
constexpr size_t mostRecent = 6;

ProfileKey recentKey(bool isCustom) { return dialogSettings() / (isCustom ? L"Bhatch\\Custom" : L"Bhatch\\Predef"); }

std::vector<OdString> recentPatterns(bool isCustom) {
  std::vector<OdString> names;
  while (names.size() < mostRecent) {
    const OdString name = recentKey(isCustom).text(formatText(L"Pattern%d", int(names.size()) + 1));
    if (name.empty()) break;
    names.push_back(name);
  }
  return names;
}

}  // namespace

CKvPaddingDlg::CKvPaddingDlg() : CKvUiTabChildDialog(713), colors_(useCurrent), backgrounds_(none) {
  const auto isPositive = [](double value) { return value > 0; };
  field(kAngle, fill.angle, turn(), invalidInput);
  field(kScale, fill.scale, distance().where(isPositive), invalidInput);
  field(kSpacing, fill.spacing, distance().where(isPositive), invalidInput);
  field(kDouble, fill.isDouble);
  field(kInPaperUnits, isInPaperUnits_);
  field({kUseCurrent, kSpecified}, isOriginSpecified);
  field(kFromExtents, isOriginFromExtents);
  field(kCorner, corner);
  field(kStore, storesOrigin);
  on(CBN_SELCHANGE, {kType, kPattern, kCustom, kColor, kBackground}, &CKvPaddingDlg::takePattern);
  on(CBN_SELCHANGE, kPenWidth, &CKvPaddingDlg::choosePenWidth);
  on(BN_CLICKED, {kUseCurrent, kSpecified, kFromExtents, kDouble}, &CKvPaddingDlg::enableControls);
  on(BN_CLICKED, {kPatternPalette, kCustomPalette, kSwatch}, &CKvPaddingDlg::openPalette);
  on(BN_CLICKED, kPickOrigin, &CKvPaddingDlg::pickOrigin);
}

void CKvPaddingDlg::DoDataExchange(CDataExchange& exchange) {
  CKvUiTabChildDialog::DoDataExchange(exchange);
  DDX_Control(exchange, kColor, colors_);
  DDX_Control(exchange, kBackground, backgrounds_);
  DDX_Control(exchange, kSwatch, swatch_);
}

BOOL CKvPaddingDlg::OnInitDialog() {
  fillLists();
  const BOOL first = CKvUiTabChildDialog::OnInitDialog();
  backgrounds_.SetUseByLayer(false), backgrounds_.SetUseByBlock(false);
  colors_.AddItems(), backgrounds_.AddItems();
  showPattern();
  return first;
}

void CKvPaddingDlg::fillLists() {
  patterns_.loadAllPatterns();
  for (const Text& type : types) item<CComboBox>(kType).AddString(type);
  for (const bool isCustom : {false, true}) {
    for (const OdString& name : recentPatterns(isCustom))
      item<CComboBox>(isCustom ? kCustom : kPattern).AddString(name);
  }
  for (const SiglePattern& pattern : patterns_.standard()) item<CComboBox>(kPattern).AddString(pattern.name);
  for (const SiglePattern& pattern : patterns_.additional()) item<CComboBox>(kCustom).AddString(pattern.name);
  for (int degrees = 0; degrees < 360; degrees += 15) {
    item<CComboBox>(kAngle).AddString(kvdbRawAngToS(degrees * OdaPI / 180));
  }
  for (int quarters = 1; quarters <= 8; ++quarters) item<CComboBox>(kScale).AddString(kvdbRToS(quarters / 4.0, -1, -1));
  item<CComboBox>(kPenWidth).AddString(L"");
  for (double width : penWidths) item<CComboBox>(kPenWidth).AddString(formatText(L"%.2fmm", width));
  for (const Text& corner : corners) item<CComboBox>(kCorner).AddString(corner);
}

void CKvPaddingDlg::reload() {
  if (!m_hWnd) return;
  UpdateData(false);
  showPattern();
}

void CKvPaddingDlg::showPattern() {
  const auto type = std::find(std::begin(patternTypes), std::end(patternTypes), fill.type);
  item<CComboBox>(kType).SetCurSel(int(type - std::begin(patternTypes)));
  auto& names = item<CComboBox>(fill.type == OdDbHatch::kCustomDefined ? kCustom : kPattern);
  if (fill.type != OdDbHatch::kUserDefined) names.SetCurSel(names.FindStringExact(-1, fill.plainName()));
  colors_.choose(color), backgrounds_.choose(background);
  enableControls();
}

void CKvPaddingDlg::takePattern() {
  fill.type = patternTypes[std::max(item<CComboBox>(kType).GetCurSel(), 0)];
  const auto& names = item<CComboBox>(fill.type == OdDbHatch::kCustomDefined ? kCustom : kPattern);
  fill.name = fill.type == OdDbHatch::kUserDefined ? OdString(L"USER") : names.GetLBText(names.GetCurSel());
  color = colors_.chosen(), background = backgrounds_.chosen();
  enableControls();
}

void CKvPaddingDlg::enableControls() {
  const bool isUser = fill.type == OdDbHatch::kUserDefined, isCustom = fill.type == OdDbHatch::kCustomDefined;
  const bool isSolid = equalNoCase(fill.plainName(), L"SOLID");
  EnableItems({kPattern, kPatternPalette}, !isUser && !isCustom);
  EnableItems({kCustom, kCustomPalette}, isCustom);
  EnableItems({kScale}, !isUser && !isSolid);
  EnableItems({kAngle, kBackground}, !isSolid);
  EnableItems({kSpacing, kDouble}, isUser);
  EnableItems({kPenWidth}, !isUser && !isCustom && fill.name.find(L"ISO") != fill.name.npos);
  EnableItems({kInPaperUnits}, !isUser && !shortVariable(L"TILEMODE", 1));
  const bool isSpecified = item<CButton>(kSpecified).GetCheck();
  EnableItems({kPickOrigin, kFromExtents, kStore}, isSpecified);
  EnableItems({kCorner}, isSpecified && item<CButton>(kFromExtents).GetCheck());
  HatchFill sample = fill;
  sample.isDouble = item<CButton>(kDouble).GetCheck();
  swatch_.showFill(sample, color, background);
}

void CKvPaddingDlg::openPalette() {
  if (fill.type == OdDbHatch::kUserDefined || !choosePattern(this, patterns_, fill.name)) return;
  const bool isStandard = CKvPatternEnum::hasPattern(patterns_.standard(), fill.name);
  fill.type = isStandard ? OdDbHatch::kPreDefined : OdDbHatch::kCustomDefined;
  showPattern();
}

void CKvPaddingDlg::choosePenWidth() {
  const int chosen = item<CComboBox>(kPenWidth).GetCurSel();
  fill.scale = chosen > 0 ? penWidths[chosen - 1] : 1;
  showField(kScale);
}

void CKvPaddingDlg::pickOrigin() {
  OdGePoint3d point;
  if (pick([&] { return kvedGetPoint(nullptr, askOrigin, point); }) != RTNORM) return;
  originPoint = kvdbWcs2Ecs(kvdbUcs2Wcs(point), ucsNormalVector()).convert2d();
  isOriginFromExtents = false;
  showField(kFromExtents);
  enableControls();
}

bool CKvPaddingDlg::take() {
  if (!UpdateData(true)) return false;
  if (fill.plainName().empty()) return KvUiMessageBox(nullptr, noPattern, MB_ICONSTOP), false;
  if (isInPaperUnits_ && item<CWnd>(kInPaperUnits).IsWindowEnabled()) fill.scale *= paperUnits();
  isInPaperUnits_ = false;  // the scale counts as it stands from now on
  reload();
  return true;
}

void CKvPaddingDlg::keepPattern() const {
  if (fill.type == OdDbHatch::kUserDefined) return;
  const bool isCustom = fill.type == OdDbHatch::kCustomDefined;
  std::vector<OdString> names = recentPatterns(isCustom);
  std::erase_if(names, [&](const OdString& name) { return equalNoCase(name, fill.name); });
  names.insert(names.begin(), fill.name);
  for (size_t i = 0; i < std::min(names.size(), mostRecent); ++i)
    recentKey(isCustom).setText(formatText(L"Pattern%d", int(i) + 1), names[i]);
}

HatchOrigin CKvPaddingDlg::origin() const {
  return isOriginSpecified && isOriginFromExtents ? HatchOrigin(corner + 1) : HatchOrigin::kPoint;
}
