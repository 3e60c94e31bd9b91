#include "table/insert_dialog.h"

#include "core/profile.h"
#include "core/units.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "editor/document.h"
#include "windows/controls.h"
#include "windows/message_box.h"
#include "windows/resources.h"

namespace {

constexpr Text automatic{27208, L"自动"};
constexpr Text rowKinds[] = {{27201, L"标题"}, {27202, L"表头"}, {27203, L"数据"}};
constexpr const wchar_t* kinds[] = {OdDbTableStyle::kTitle, OdDbTableStyle::kHeader, OdDbTableStyle::kData};
constexpr Text askLarge{
    0, L"The table has more than %d cells. Large tables take much memory and time.\nCreate it anyway?"};

enum Control {
  kStyle = 3055,
  kEmptyTable = 3227,
  kByPoint = 3070,
  kByWindow = 3071,
  kGivenColumns = 3079,
  kGivenWidth,
  kGivenRows,
  kGivenHeight,
  kColumns = 3060,
  kWidth = 3064,
  kRows = 3059,
  kHeight = 3065,
  kFirstKind = 3221,
};
constexpr std::pair<int, int> spins[] = {{3063, kColumns}, {3062, kRows}, {3075, kHeight}};

ProfileKey settings() { return dialogSettings() / L"AcTable:Table"; }

}  // namespace

CKvTableCmdDlg::CKvTableCmdDlg() : CKvUiDialog(561) {
  SetDialogName(L"AcTable:Table");
  on(BN_CLICKED, {kByPoint, kByWindow}, [this](int id) { byWindow_ = id == kByWindow, showSizes(); });
  on(BN_CLICKED, {kGivenColumns, kGivenWidth}, [this](int id) { columnsFollow_ = id == kGivenWidth, showSizes(); });
  on(BN_CLICKED, {kGivenRows, kGivenHeight}, [this](int id) { rowsFollow_ = id == kGivenHeight, showSizes(); });
}

BOOL CKvTableCmdDlg::OnInitDialog() {
  CKvUiDialog::OnInitDialog();
  constexpr int largest = 32767;
  const auto count = [&](const wchar_t* name, int usual) {
    return int(std::clamp<int64_t>(settings().integer(name, usual), 1, largest));
  };
  table_.columns = count(L"Columns", 5);
  table_.rows = count(L"Rows", 1);
  table_.lines = count(L"RowHeight", 1);
  table_.columnWidth = settings().real(L"ColumnWidth", table_.columnWidth);
  byWindow_ = settings().integer(L"InsertOptions", 0) == 1;
  columnsFollow_ = settings().integer(L"ColumnOptions", 0) == 1;
  rowsFollow_ = settings().integer(L"RowOptions", 1) == 1;

  table_.style = curDatabase()->tablestyle();
  auto styles = open<OdDbDictionary>(curDatabase()->getTableStyleDictionaryId());
  const auto& list = item<CComboBox>(kStyle);
  for (const auto& [name, id] : styles->entries()) list.AddString(name);
  list.SelectString(-1, styles->nameAt(table_.style));
  for (int row = 0; row < 3; ++row) {
    for (const Text& kind : rowKinds) item<CComboBox>(kFirstKind + row).AddString(kind);
    item<CComboBox>(kFirstKind + row).SetCurSel(row);
  }
  for (const auto& [spin, edit] : spins) {
    item<CSpinButtonCtrl>(spin).SetBuddy(GetDlgItem(edit));
    item<CSpinButtonCtrl>(spin).SetRange(1, largest);
  }
  CheckDlgButton(kEmptyTable, true);
  showSizes();
  return TRUE;
}

// What the window decides isn't asked for.
void CKvTableCmdDlg::showSizes() {
  CheckRadioButton(kByPoint, kByWindow, byWindow_ ? kByWindow : kByPoint);
  ShowItems({kGivenColumns, kGivenWidth, kGivenRows, kGivenHeight}, byWindow_);
  CheckRadioButton(kGivenColumns, kGivenWidth, columnsFollow_ ? kGivenWidth : kGivenColumns);
  CheckRadioButton(kGivenRows, kGivenHeight, rowsFollow_ ? kGivenHeight : kGivenRows);
  const auto show = [&](int id, bool isGiven, const OdString& text) {
    SetDlgItemText(id, isGiven ? text : OdString(automatic));
    EnableItems({id}, isGiven);
  };
  show(kColumns, !byWindow_ || !columnsFollow_, formatText(L"%d", table_.columns));
  show(kWidth, !byWindow_ || columnsFollow_, kvdbRToS(table_.columnWidth));
  show(kRows, !byWindow_ || !rowsFollow_, formatText(L"%d", table_.rows));
  show(kHeight, !byWindow_ || rowsFollow_, formatText(L"%d", table_.lines));
}

bool CKvTableCmdDlg::refuse(int id) {
  GetDlgItem(id)->SetFocus();
  item<CEdit>(id).SetSel(0, -1);
  return false;
}

bool CKvTableCmdDlg::takeCount(int id, int& value) {
  if (!GetDlgItem(id)->IsWindowEnabled()) return true;
  const OdString text = fieldText(*this, id);
  constexpr size_t longest = 5;
  const bool isNumber = !text.empty() && text.size() <= longest &&
                        std::all_of(text.begin(), text.end(), [](wchar_t c) { return c >= L'0' && c <= L'9'; });
  const int number = isNumber ? std::stoi(text) : 0;
  if (number < 1 || number > 32767) return refuse(id);
  value = number;
  return true;
}

bool CKvTableCmdDlg::takeWidth() {
  if (!GetDlgItem(kWidth)->IsWindowEnabled()) return true;
  double width = 0;
  const OdString text = fieldText(*this, kWidth);
  if (text == kvdbRToS(table_.columnWidth)) return true;  // what shows is rounded
  if (kvdbDisToF(text, -1, width) != RTNORM || !(width >= 1e-6 && width <= 1e33)) return refuse(kWidth);
  table_.columnWidth = width;
  return true;
}

void CKvTableCmdDlg::OnOK() {
  if (!takeCount(kColumns, table_.columns) || !takeWidth() || !takeCount(kRows, table_.rows) ||
      !takeCount(kHeight, table_.lines)) {
    return;
  }
  const bool countsAreGiven = !byWindow_ || (!columnsFollow_ && !rowsFollow_);
  if (countsAreGiven && isLarge(table_.rows, table_.columns) &&
      KvUiMessageBox(nullptr, formatText(askLarge, kMostCells).c_str(), MB_YESNO) != IDYES) {
    return;
  }
  table_.sizing = byWindow_ ? columnsFollow_ * NewTable::kColumnsFollow + rowsFollow_ * NewTable::kRowsFollow : 0;
  auto styles = open<OdDbDictionary>(curDatabase()->getTableStyleDictionaryId());
  if (const OdDbObjectId chosen = styles->getAt(fieldText(*this, kStyle))) table_.style = chosen;
  for (int row = 0; row < 3; ++row) {
    table_.kinds[row] = kinds[std::clamp(item<CComboBox>(kFirstKind + row).GetCurSel(), 0, 2)];
  }
  const std::pair<const wchar_t*, int> kept[] = {{L"Columns", table_.columns},       {L"Rows", table_.rows},
                                                 {L"RowHeight", table_.lines},       {L"InsertOptions", byWindow_},
                                                 {L"ColumnOptions", columnsFollow_}, {L"RowOptions", rowsFollow_}};
  for (const auto& [name, value] : kept) settings().setInteger(name, value);
  settings().setReal(L"ColumnWidth", table_.columnWidth);
  CKvUiDialog::OnOK();
}
