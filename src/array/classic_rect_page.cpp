#include "array/classic_rect_page.h"

#include <cmath>

#include "app/variable_store.h"
#include "core/units.h"
#include "core/variables.h"
#include "prompts/prompts.h"
#include "windows/controls.h"
#include "windows/resources.h"

namespace {

constexpr Text askRowOffset{21987, L"\n指定行间距:  "};
constexpr Text askColumnOffset{21989, L"\n指定列间距:  "};
constexpr Text askSecondPoint{21988, L"第二点:  "};
constexpr Text askUnitCell{21990, L"\n指定单位单元:  "};
constexpr Text askOtherCorner{21991, L"另一角点: "};
constexpr Text askAngle{21992, L"\n指定阵列角度: "};
constexpr Text badCount{21993, L"请输入 1 到 32767 之间的整数。"};
constexpr Text badRowOffset{21994, L"行偏移无效。"};
constexpr Text badColumnOffset{21995, L"列偏移无效。"};
constexpr Text badAngle{21996, L"阵列角度无效。"};

enum Control {
  kRows = 1037,
  kColumns = 1071,
  kRowOffset = 1076,
  kColumnOffset = 1077,
  kAngle = 1005,
  kPickBothOffsets = 1079,
  kPickRowOffset = 1015,
  kPickColumnOffset = 1018,
  kPickAngle = 1020,
};

constexpr wchar_t keptRows[] = L"key_ArrayUi_RowNum", keptColumns[] = L"key_ArrayUi_ColNum",
                  keptRowOffset[] = L"key_ArrayUi_RowOffset", keptColumnOffset[] = L"key_ArrayUi_ColOffset",
                  keptAngle[] = L"key_ArrayUi_ArrayAng";

constexpr double degree = OdaPI / 180;

// How far apart two points are; negative unless the second lies further along the axis.
HostStatus askOffset(const Text& prompt, double OdGePoint3d::*axis, double& offset) {
  OdGePoint3d first, second;
  HostStatus status = kvedGetPoint(nullptr, prompt, first);
  if (status == RTNORM) status = kvedGetPoint(&first, askSecondPoint, second);
  if (status != RTNORM) return status;
  const double distance = first.distanceTo(second);
  offset = distance < 1e-9 ? 0 : second.*axis > first.*axis ? distance : -distance;
  return RTNORM;
}

}  // namespace

CArrayRectDlg::CArrayRectDlg() : ArrayPage(367, {kRowOffset, kColumnOffset, kAngle, kRows, kColumns}) {
  on(BN_CLICKED, kPickRowOffset, &CArrayRectDlg::pickRowOffset);
  on(BN_CLICKED, kPickColumnOffset, &CArrayRectDlg::pickColumnOffset);
  on(BN_CLICKED, kPickBothOffsets, &CArrayRectDlg::pickBothOffsets);
  on(BN_CLICKED, kPickAngle, &CArrayRectDlg::pickAngle);
}

BOOL CArrayRectDlg::OnInitDialog() {
  ArrayPage::OnInitDialog();
  const auto& store = KvGlobalVarManager::instance();
  double angle = 0;
  array_ = {4, 4, 1, 1, 0, true};
  store.getShort(keptRows, array_.rows);
  store.getShort(keptColumns, array_.columns);
  store.getReal(keptRowOffset, array_.rowSpacing);
  store.getReal(keptColumnOffset, array_.columnSpacing);
  store.getReal(keptAngle, angle);
  array_.angle = angle / degree;
  SetDlgItemText(kRows, std::to_wstring(array_.rows));
  SetDlgItemText(kColumns, std::to_wstring(array_.columns));
  showDistance(kRowOffset, array_.rowSpacing);
  showDistance(kColumnOffset, array_.columnSpacing);
  showAngle(kAngle, angle);
  updatePreview();
  return TRUE;
}

void CArrayRectDlg::saveSettings() const {
  auto& store = KvGlobalVarManager::instance();
  for (const wchar_t* name : {keptRows, keptColumns, keptRowOffset, keptColumnOffset, keptAngle})
    store.registerVar(KvGlobalVarManager::kPerProcess, name);
  store.setShort(keptRows, array_.rows);
  store.setShort(keptColumns, array_.columns);
  store.setReal(keptRowOffset, array_.rowSpacing);
  store.setReal(keptColumnOffset, array_.columnSpacing);
  store.setReal(keptAngle, array_.angle * degree);
}

bool CArrayRectDlg::validateAll() {
  for (int id : {kRowOffset, kColumnOffset, kAngle, kRows, kColumns})
    if (!leaveField(id)) return false;
  return true;
}

bool CArrayRectDlg::validateCount(int id) const {
  const OdString text = fieldText(id);
  double count = 0;
  const bool isNumber = text.find_first_of(L"eE") == text.npos && kvdbDisToF(text, kDecimal, count) == RTNORM &&
                        count == std::floor(count);
  return (isNumber && count >= 1 && count <= 32767) || refuse(id, badCount);
}

bool CArrayRectDlg::validateField(int id) {
  double value;
  switch (id) {
    case kRows:
    case kColumns:
      return validateCount(id);
    case kRowOffset:
      return readDistance(id, value) || refuse(id, badRowOffset);
    case kColumnOffset:
      return readDistance(id, value) || refuse(id, badColumnOffset);
    case kAngle:
      return readAngle(id, value) || refuse(id, badAngle);
    default:
      return true;
  }
}

// What shows is rounded, so only what was typed counts.
bool CArrayRectDlg::applyField(int id) {
  if (!item<CEdit>(id).GetModify()) return true;
  if (id == kRows || id == kColumns) {
    double count = 1;
    kvdbDisToF(fieldText(id), kDecimal, count);
    (id == kRows ? array_.rows : array_.columns) = int(count);
  } else if (id == kAngle) {
    double angle = 0;
    readAngle(id, angle);
    array_.angle = angle / degree;
    showAngle(id, angle);
  } else {
    double& offset = id == kRowOffset ? array_.rowSpacing : array_.columnSpacing;
    readDistance(id, offset);
    showDistance(id, offset);
  }
  item<CEdit>(id).SetModify(false);
  updatePreview();
  return true;
}

void CArrayRectDlg::pickRowOffset() {
  if (pick([this] { return askOffset(askRowOffset, &OdGePoint3d::y, array_.rowSpacing); }) != RTNORM) return;
  showDistance(kRowOffset, array_.rowSpacing);
  updatePreview();
}

void CArrayRectDlg::pickColumnOffset() {
  if (pick([this] { return askOffset(askColumnOffset, &OdGePoint3d::x, array_.columnSpacing); }) != RTNORM) return;
  showDistance(kColumnOffset, array_.columnSpacing);
  updatePreview();
}

void CArrayRectDlg::pickBothOffsets() {
  OdGePoint3d first, second;
  const HostStatus picked = pick([&] {
    const HostStatus status = kvedGetPoint(nullptr, askUnitCell, first);
    return status == RTNORM ? kvedGetCorner(first, askOtherCorner, second) : status;
  });
  if (picked != RTNORM) return;
  array_.rowSpacing = second.y - first.y, array_.columnSpacing = second.x - first.x;
  showDistance(kRowOffset, array_.rowSpacing);
  showDistance(kColumnOffset, array_.columnSpacing);
  updatePreview();
}

// The field takes the direction as a typed angle would give it. Enter: 0.
void CArrayRectDlg::pickAngle() {
  double angle = 0;
  const HostStatus picked = pick([&] { return kvedGetAngle(nullptr, askAngle, angle); });
  if (picked != RTNORM && picked != RTNONE) return;
  angle = picked == RTNONE ? 0 : angleFromXAxis(angle) * (shortVariable(L"ANGDIR") == 1 ? -1 : 1);
  angle = std::fmod(std::fmod(angle, Oda2PI) + Oda2PI, Oda2PI);
  array_.angle = angle / degree;
  showAngle(kAngle, angle);
  updatePreview();
}
