#include "hatch/hatch_dialog.h"

#include "annotation/hatch.h"
#include "app/remembered.h"
#include "boundary/boundary_results.h"
#include "core/variables.h"
#include "database/database.h"
#include "database/styles/layer_record.h"
#include "database/symbol_tables.h"
#include "database/transactions.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "editor/input_queue.h"
#include "editor/selection.h"
#include "hatch/boundary_removal.h"
#include "hatch/edited_hatch.h"
#include "hatch/hatch_preview.h"
#include "prompts/prompts.h"
#include "windows/message_box.h"

namespace {

constexpr Text patternTab{21542, L"图案填充"}, gradientTab{21543, L"渐变色"}, editTitle{21553, L"图案填充编辑"};
constexpr Text currentViewport{21544, L"当前视口"}, existingSet{21571, L"现有集合"};
constexpr Text unassigned{21545, L"不指定"}, unchanged{21546, L"不修改"};
constexpr Text drawOrders[] = {{21547, L"后置"}, {21548, L"前置"}, {21549, L"置于边界之后"}, {21550, L"置于边界之前"}};
constexpr Text region{21551, L"面域"}, polyline{21552, L"多段线"};
constexpr Text useCurrent{43125, L"使用当前项"}, givenValue{216084, L"指定值"};
constexpr Text badGap{21555, L"允许的间隙无效。\n需要 0 到 5000 之间的值。"};
constexpr Text badTransparency{216086, L"Enter an integer between 0 and 90."};
constexpr Text askInsidePoint{21556, L"\n拾取内部点或 [选择对象(S)/删除边界(B)]: "};
constexpr Keywords pointOptions{25025, L"Undo Select Boundaries _Undo Select Boundaries"};
constexpr Text askObjects{21711, L"\n选择对象: "};
constexpr Text nothingToUndo{20833, L"\n无边界可放弃。"};
constexpr Text askType{21566, L"\n输入边界对象的类型 [面域(R)/多段线(P)] <多段线>: "};
constexpr Keywords typeOptions{25021, L"Region Polyline _Region Polyline"};
constexpr Text askFollow{21625, L"\n要关联图案填充与新边界吗？"};
constexpr Text askSource{21567, L"\n选择图案填充对象: "};
constexpr Text askAccept{21572, L"\n拾取或按 Esc 键返回到对话框或 <单击右键接受图案填充>:"};
constexpr Text cannotHatch{20907, L"\n无法对边界进行图案填充。"};
constexpr Text frozenTitle{57090, L"Hatch - Frozen layer"};
constexpr Text thawQuestion{57092, L"Can't create objects on a frozen layer.The layer will be thawed to create hatch."};

constexpr Remembered<int> lastAnnotative{L"HPANNOTATIVE", 0};

enum Control {
  kDrawOrder = 1854,
  kInherit = 12033,
  kRemove = 12036,
  kView = 12037,
  kTab = 12039,
  kRetain = 12041,
  kPreview = 12046,
  kNormal = 12048,
  kOuter = 12049,
  kIgnore = 12050,
  kObjectType = 12052,
  kSet = 12054,
  kIslands = 12056,
  kAssociative = 12059,
  kSeparate = 12060,
  kAnnotative = 12062,
  kNewSet = 12064,
  kPercent = 12065,
  kTransparency = 12066,
  kGap = 12149,
  kPickPoints = 12155,
  kRecreate = 12159,
  kUseCurrentOrigin = 12178,
  kTakeSourceOrigin = 12179,
  kSelect = 12191,
  kLayer = 52901,
};

}  // namespace

CKvHatchDlg::CKvHatchDlg(OdDbObjectId edited, bool startsWithGradient)
    : CKvUiTabMainDialog(712), edited_(edited), startsWithGradient_(startsWithGradient) {
  SetDialogName(L"Bhatch");
  const auto isAllowed = [](double gap) { return gap >= 0 && gap <= 5000; };
  field(kAnnotative, isAnnotative_);
  field(kAssociative, isAssociative_);
  field(kSeparate, isSeparate_);
  field(kDrawOrder, drawOrder_);
  field(kIslands, findsIslands_);
  field({kNormal, kOuter, kIgnore}, style_);
  field(kRetain, retains_);
  field(kObjectType, boundaryType_);
  field(kGap, gap_, distance().where(isAllowed), badGap);
  field({kUseCurrentOrigin, kTakeSourceOrigin}, takesOrigin_);
  on(BN_CLICKED, kPickPoints, [this] { addBoundaries(true); });
  on(BN_CLICKED, kSelect, [this] { addBoundaries(false); });
  on(BN_CLICKED, kRemove, [this] {
    if (takeAll() && pick([this] { return removeBoundaries(); }) != RTCAN) enableControls();
  });
  on(BN_CLICKED, kRecreate, &CKvHatchDlg::recreateBoundary);
  on(BN_CLICKED, kView, &CKvHatchDlg::viewSelections);
  on(BN_CLICKED, kNewSet, &CKvHatchDlg::selectBoundarySet);
  on(BN_CLICKED, kInherit, &CKvHatchDlg::inheritProperties);
  on(BN_CLICKED, kPreview, &CKvHatchDlg::preview);
  on(BN_CLICKED, {kAnnotative, kIslands, kRetain}, &CKvHatchDlg::enableControls);
  on(CBN_SELCHANGE, kTransparency, &CKvHatchDlg::enableControls);
  on(EN_KILLFOCUS, kPercent, &CKvHatchDlg::transparencyTyped);
  builder_.setListener(&listener_);
  patternPage_.fill = HatchFill::current();
  patternPage_.fill.name = patternPage_.fill.plainName();
  gradientPage_.gradient.load();
  loadVariables();
  if (!isNew()) loadHatch();
}

void CKvHatchDlg::DoDataExchange(CDataExchange& exchange) {
  CKvUiTabMainDialog::DoDataExchange(exchange);
  DDX_Control(exchange, kTab, tab_);
}

BOOL CKvHatchDlg::OnInitDialog() {
  fillLists();
  CKvUiTabMainDialog::OnInitDialog();
  SetTarnTabPointer(&tab_);
  AddTab(0, OdString(patternTab), 713, patternPage_);
  AddTab(1, OdString(gradientTab), 714, gradientPage_);
  patternPage_.reload(), gradientPage_.reload();
  bool isGradient = startsWithGradient_;
  if (auto hatch = open<OdDbHatch>(edited_)) isGradient = hatch->hatchObjectType() == OdDbHatch::kGradientObject;
  SetActiveTab(isGradient);
  if (!isNew()) SetWindowText(OdString(editTitle));
  enableControls();
  GetDlgItem(kPickPoints)->SetFocus();
  return FALSE;
}

void CKvHatchDlg::fillLists() {
  auto& orders = item<CComboBox>(kDrawOrder);
  orders.AddString(OdString(isNew() ? unassigned : unchanged));
  const int count = isNew() || isAssociative_ ? 4 : 2;  // the others need a boundary
  for (int i = 0; i < count; ++i) orders.AddString(OdString(drawOrders[i]));
  for (const Text& type : {region, polyline}) item<CComboBox>(kObjectType).AddString(OdString(type));
  item<CComboBox>(kSet).AddString(OdString(currentViewport));
  item<CComboBox>(kSet).SetCurSel(0);

  auto& layers = item<CComboBox>(kLayer);
  layers.AddString(OdString(useCurrent));
  for (OdDbObjectId id : curDatabase()->getLayerTable()->newIterator()) {
    const auto layer = open<OdDbLayerTableRecord>(id);
    if (layer && !layer->isFrozen()) layers.AddString(layer->getName());
  }
  layers.SetCurSel(std::max(layer_.empty() ? 0 : layers.FindStringExact(-1, layer_), 0));

  auto& kinds = item<CComboBox>(kTransparency);
  for (const OdString& kind : {OdString(useCurrent), OdString(L"ByLayer"), OdString(L"ByBlock"), OdString(givenValue)})
    kinds.AddString(kind);
  kinds.SetCurSel(!transparency_ ? 0 : transparency_->isByLayer() ? 1 : transparency_->isByBlock() ? 2 : 3);
  SetDlgItemText(kPercent,
                 formatText(L"%d", transparency_ && transparency_->isByAlpha() ? transparency_->percent() : 0));
}

// Settings --------------------------------------------------------------------------------------------------------

void CKvHatchDlg::loadVariables() {
  isAnnotative_ = lastAnnotative.get();
  isAssociative_ = shortVariable(L"HPASSOC", 1);
  isSeparate_ = shortVariable(L"HPSEPARATE");
  drawOrder_ = shortVariable(L"HPDRAWORDER", 3);
  findsIslands_ = shortVariable(L"HPISLANDDETECTIONMODE", 1);
  style_ = shortVariable(L"HPISLANDDETECTION", 1);
  retains_ = shortVariable(L"HPBOUNDRETAIN");
  boundaryType_ = shortVariable(L"HPBOUND", 1);
  takesOrigin_ = shortVariable(L"HPINHERIT");
  gap_ = realVariable(L"HPGAPTOL");
  OdString text;
  if (lmutads::getVar(L"HPLAYER", text) == RTNORM && text != L"." && text != OdString(useCurrent)) layer_ = text;
  if (lmutads::getVar(L"HPTRANSPARENCY", text) == RTNORM)
    transparency_ = transparencyFromText(text).value_or(HatchTransparency());
  lmutads::getVar(L"HPORIGIN", patternPage_.originPoint);
  const int mode = shortVariable(L"HPORIGINMODE");
  patternPage_.isOriginSpecified = patternPage_.isOriginFromExtents = mode;
  patternPage_.corner = std::max(mode - 1, 0);
  const OdCmColor none = OdCmEntityColor::fromIndex(257);
  patternPage_.color = colorVariable(L"HPCOLOR", none);
  patternPage_.background = colorVariable(L"HPBACKGROUNDCOLOR", none);
}

void CKvHatchDlg::storeVariables() {
  const auto store = [](const wchar_t* name, int value) { VariableValue{name}.keep(value); };
  patternPage_.fill.store();
  if (hasGradient()) gradientPage_.gradient.store();
  lastAnnotative.set(isAnnotative_);
  store(L"HPASSOC", isAssociative_);
  store(L"HPSEPARATE", isSeparate_);
  store(L"HPDRAWORDER", drawOrder_);
  store(L"HPISLANDDETECTIONMODE", findsIslands_);
  store(L"HPISLANDDETECTION", style_);
  store(L"HPBOUNDRETAIN", retains_);
  store(L"HPBOUND", boundaryType_);
  store(L"HPINHERIT", takesOrigin_);
  store(L"HPORIGINMODE", int(patternPage_.origin()));
  VariableValue{L"HPGAPTOL"}.keep(gap_);
  VariableValue{L"HPTRANSPARENCY"}.keep(textOfTransparency(transparency_));
  VariableValue{L"HPLAYER"}.keep(layer_.empty() ? OdString(L".") : layer_);
  setColorVariable(L"HPCOLOR", patternPage_.color);
  setColorVariable(L"HPBACKGROUNDCOLOR", patternPage_.background);
  const OdGePoint2d origin = patternPage_.originPoint;
  if (patternPage_.isOriginSpecified && patternPage_.storesOrigin)
    kvedSetVar(L"HPORIGIN", OdResBuf(RTPOINT, OdGePoint3d(origin.x, origin.y, 0)));
}

void CKvHatchDlg::loadHatch() {
  auto hatch = open<OdDbHatch>(edited_);
  if (!hatch) return;
  takeLookOf(*hatch);
  isAnnotative_ = ::isAnnotative(*hatch), isAssociative_ = hatch->associative();
  isSeparate_ = false, retains_ = false, drawOrder_ = 0, gap_ = 0;
  style_ = hatch->hatchStyle();
  layer_ = hatch->layer(), transparency_ = hatch->transparency();
  patternPage_.originPoint = hatch->originPoint();
  patternPage_.isOriginSpecified = true, patternPage_.isOriginFromExtents = false;
  OdDbObjectIdArray outlines;
  builder_.loadHatchLoops(*hatch, hatch->elevation(), outlines);
}

void CKvHatchDlg::takeLookOf(const OdDbHatch& hatch) {
  if (hatch.hatchObjectType() == OdDbHatch::kGradientObject) {
    gradientPage_.gradient.fromHatch(hatch);
    return gradientPage_.reload();
  }
  HatchFill& fill = patternPage_.fill;
  fill.name = hatch.patternName(), fill.type = hatch.patternType(), fill.angle = hatch.patternAngle();
  if (fill.type != OdDbHatch::kUserDefined) {
    if (!hatch.isSolidFill() && hatch.patternScale() > 0) fill.scale = hatch.patternScale();
  } else {
    fill.spacing = hatch.patternSpace(), fill.isDouble = hatch.patternDouble();
  }
  patternPage_.color = hatch.color(), patternPage_.background = hatch.backgroundColor();
  patternPage_.reload();
}

void CKvHatchDlg::enableControls() {
  const auto isOn = [this](int id) { return item<CButton>(id).GetCheck() != 0; };
  const bool hasBoundary = builder_.activeBoundaryCount() > 0;
  EnableItems({IDOK, kPreview, kRemove, kView}, hasBoundary);
  EnableItems({kRecreate}, !isNew());
  EnableItems({kIslands, kRetain, kSet, kNewSet, kGap}, isNew());
  EnableItems({kObjectType}, isNew() && isOn(kRetain));
  EnableItems({kNormal, kOuter, kIgnore}, isOn(kIslands));
  if (isOn(kAnnotative)) item<CButton>(kAssociative).SetCheck(1);  // they follow their boundary
  EnableItems({kAssociative}, !isOn(kAnnotative) && (isNew() || isAssociative_));
  EnableItems({kPercent}, item<CComboBox>(kTransparency).GetCurSel() == 3);
}

void CKvHatchDlg::transparencyTyped() {
  const auto typed = transparencyFromText(GetDlgItem(kPercent)->GetWindowText());
  if (!typed || !*typed || !(*typed)->isByAlpha()) {
    KvUiMessageBox(nullptr, badTransparency, MB_ICONSTOP);
    SetDlgItemText(kPercent, L"0");
  }
}

// The dialog and the page that shows; false after a message.
bool CKvHatchDlg::takeAll() {
  if (!UpdateData(true) || !(hasGradient() ? gradientPage_.take() : patternPage_.take())) return false;
  const auto& layers = item<CComboBox>(kLayer);
  const int layer = layers.GetCurSel(), kind = item<CComboBox>(kTransparency).GetCurSel();
  layer_ = layer > 0 ? layers.GetLBText(layer) : OdString();
  static constexpr const wchar_t* kinds[] = {L".", L"ByLayer", L"ByBlock"};
  const OdString text = kind >= 0 && kind < 3 ? OdString(kinds[kind]) : GetDlgItem(kPercent)->GetWindowText();
  transparency_ = transparencyFromText(text).value_or(HatchTransparency());
  return true;
}

// Boundaries ------------------------------------------------------------------------------------------------------

void CKvHatchDlg::addBoundaries(bool byPoints) {
  if (!takeAll()) return;
  VariableValue{L"HPGAPTOL"}.keep(gap_);
  builder_.setUseBoundarySet(item<CComboBox>(kSet).GetCurSel() == 1);
  findsIslands_ ? builder_.setLoopChoiceByType() : builder_.setLoopChoiceNearestEdge();
  if (pick([&] { return byPoints ? pickPoints() : selectObjects(); }) == RTCAN) return;
  enableControls();
  GetDlgItem(builder_.activeBoundaryCount() ? IDOK : IDCANCEL)->SetFocus();
}

HostStatus CKvHatchDlg::pickPoints() {
  const TemporaryVariable snaps(L"OSMODE", 0);
  for (;;) {
    OdGePoint3d point;
    int option = 0;
    const HostStatus status = acquirePointWithHatchPreview(
        builder_, [this](OdDbHatch& hatch) { return fill(hatch); }, askInsidePoint, pointOptions, point, &option);
    if (status == RTCAN) return builder_.undoAddsToMark(), RTCAN;
    if (status == RTNONE) return RTNONE;
    if (status == RTNORM) {
      OdDbObjectIdArray outlines;
      const HatchPick picked = builder_.pickHatchPoint(point, ucsNormalVector(), outlines, false);
      if (picked == HatchPick::kStopped) return RTCAN;
      if (picked != HatchPick::kDone) showBoundaryError(picked);
    }
    if (status != RTKWORD) continue;
    if (option == 2) return selectObjects();
    if (option == 3) return removeBoundaries();
    if (!builder_.undoLastAdd()) kvedPrompt(nothingToUndo);
  }
}

HostStatus CKvHatchDlg::selectObjects() {
  const TemporaryVariable groups(L"PICKSTYLE", 0);
  SelectionSet selection;
  const HostStatus status = kvedSSGet(L":C:P", selection);
  if (status == RTNORM) builder_.addSelectedObjects(selection.ids());
  clearPickfirst();
  return status == RTCAN ? RTCAN : RTNONE;
}

HostStatus CKvHatchDlg::removeBoundaries() {
  const HostStatus status = askRemovedBoundaries(builder_);
  return status == RTKWORD ? pickPoints() : status;
}

// Drawn when the dialog ends with OK.
void CKvHatchDlg::recreateBoundary() {
  OdString word;
  const HostStatus status = pick([&] {
    kvedInitGet(0, typeOptions);
    const HostStatus type = kvedGetKword(askType, word);
    if (type != RTNORM && type != RTNONE) return RTCAN;
    return promptYesNo(askFollow, !isAssociative_, followsNewBoundary_);
  });
  if (status == RTNORM || status == RTNONE) newBoundary_ = word == L"Region" ? kRegion : kPolylines;
}

// A new hatch: its boundaries are lit until a key or a click. An edited one ends the dialog with them selected.
void CKvHatchDlg::viewSelections() {
  OdDbObjectIdArray ids;
  for (const LoopRecord& record : builder_.addRecords()) {
    for (OdDbObjectId id : record.selected) ids.append(id);
    for (const HatchLoopInfo* loop : record.loops) ids.append(loop->boundaryIds);
  }
  if (auto hatch = open<OdDbHatch>(edited_)) hatch->getAssocObjIds(ids), ids.append(edited_);
  if (!isNew()) {
    kvedSSSetFirst(SelectionSet(ids));
    return EndDialog(IDOK);
  }
  BeginEditorCommand();
  {
    const Highlighted shown{SelectionSet(ids)};
    int event = 0;
    OdResBuf value;
    kvedGrRead(kPickCursor | kKeyLines, event, value);
  }
  CompleteEditorCommand();
}

void CKvHatchDlg::selectBoundarySet() {
  SelectionSet selection;
  if (pick([&] { return kvedSSGet(L":C:P", selection); }) != RTNORM) return;
  builder_.setBoundarySet(selection.ids());
  auto& sets = item<CComboBox>(kSet);
  if (sets.GetCount() < 2) sets.AddString(OdString(existingSet));
  sets.SetCurSel(1);
}

void CKvHatchDlg::inheritProperties() {
  if (!takeAll()) return;
  OdDbObjectId id;
  if (pick([&] { return selectHatchForEdit(id, true); }) != RTNORM) return;
  auto hatch = open<OdDbHatch>(id);
  if (!hatch) return;
  takeLookOf(*hatch);
  if (takesOrigin_) {
    patternPage_.originPoint = hatch->originPoint();
    patternPage_.isOriginSpecified = true, patternPage_.isOriginFromExtents = false;
    patternPage_.reload();
  }
  SetActiveTab(hatch->hatchObjectType() == OdDbHatch::kGradientObject);
}

// The hatch -------------------------------------------------------------------------------------------------------

bool CKvHatchDlg::fill(OdDbHatch& hatch) const {
  hatch.setHatchStyle(OdDbHatch::Style(style_));
  if (hasGradient()) return gradientPage_.gradient.applyToHatch(hatch), true;
  if (!patternPage_.fill.applyTo(hatch)) return false;
  hatch.setColor(patternPage_.color.isNone() ? curDatabase()->cecolor() : patternPage_.color);
  hatch.setBackgroundColor(patternPage_.background);
  return true;
}

bool CKvHatchDlg::createHatches() {
  HatchSettings settings;
  settings.separate = isSeparate_;
  if (retains_) settings.keepBoundary = boundaryType_ ? KeepBoundary::kNewPolyline : KeepBoundary::kNewRegion;
  settings.associative = isAssociative_ || isAnnotative_;
  settings.origin = patternPage_.origin();
  settings.originPoint = patternPage_.originPoint;
  settings.drawOrder = DrawOrder(drawOrder_);
  settings.annotative = isAnnotative_;
  settings.layer = layer_;
  settings.transparency = transparency_.value_or(curDatabase()->cetransparency());
  builder_.hatchFn = [this](OdDbHatch& hatch) { return fill(hatch); };
  return !builder_.createHatch(settings, edited_).isEmpty();
}

// False: the layer stays frozen, and nothing can be drawn there.
bool CKvHatchDlg::prepareLayer() {
  auto layer = open<OdDbLayerTableRecord>(curDatabase()->getLayerTable()->getAt(layer_), OdDb::kForWrite);
  if (!layer || !layer->isFrozen()) return true;
  if (KvUiMessageBox(frozenTitle, thawQuestion, MB_OKCANCEL | MB_ICONEXCLAMATION) != IDOK) return false;
  layer->setIsFrozen(false);
  return true;
}

void CKvHatchDlg::OnOK() {
  if (!takeAll() || !prepareLayer()) return;
  if (newBoundary_) {
    OdDbObjectIdArray ids;
    newBoundary_ == kRegion ? builder_.recreateBoundaryAsRegion(edited_, followsNewBoundary_)
                            : builder_.recreateBoundaryAsPolylines(edited_, ids, followsNewBoundary_, false);
  }
  if (!createHatches()) kvutPrintf(cannotHatch);
  if (isNew()) storeVariables();
  if (!hasGradient()) patternPage_.keepPattern();
  CKvUiTabMainDialog::OnOK();
}

// The right button and Enter accept; a pick, Esc and any other key come back to the dialog.
void CKvHatchDlg::preview() {
  if (!takeAll()) return;
  BeginEditorCommand();
  bool isAccepted = false;
  {
    Transaction attempt(curDatabase());
    if (createHatches()) {
      kvedPrompt(askAccept);
      int event = 0;
      OdResBuf value;
      const HostStatus status = kvedGrRead(kPickCursor | kKeyLines, event, value);
      isAccepted = status == RTNORM && (event == kRawKey ? value.integer() == '\r' : event != kRawPick);
    }
  }
  CompleteEditorCommand();
  if (isAccepted) OnOK();
}
