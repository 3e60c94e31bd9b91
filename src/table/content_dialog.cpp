#include "table/content_dialog.h"

#include "core/translation.h"
#include "core/units.h"
#include "database/filer.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"

namespace {

class CKvTableContentMgrDlg final : public CKvUiDialog {
  enum Control { kContents = 52705, kUp, kDown, kDelete, kFlow, kSideBySide, kStacked, kSpacing };

 public:
  CKvTableContentMgrDlg(OdDbObjectId table, const CellRange& range) : CKvUiDialog(52704), table_(table), range_(range) {
    on(LBN_SELCHANGE, kContents, &CKvTableContentMgrDlg::enableButtons);
    on(BN_CLICKED, kUp, [this] { move(-1); });
    on(BN_CLICKED, kDown, [this] { move(1); });
    on(BN_CLICKED, kDelete, &CKvTableContentMgrDlg::remove);
  }

 private:
  BOOL OnInitDialog() override {
    CKvUiDialog::OnInitDialog();
    const CellFormat look = open<OdDbTable>(table_)->format(range_.top, range_.left);
    const int layout = look.layout == CellFormat::kSideBySide ? kSideBySide
                       : look.layout == CellFormat::kStacked  ? kStacked
                                                              : kFlow;
    CheckRadioButton(kFlow, kStacked, layout);
    SetDlgItemText(kSpacing, formatText(L"%f", look.margins[CellFormat::kAcross]));
    fill(0);
    return TRUE;
  }
  void fill(int toSelect) {
    const CListBox& list = item<CListBox>(kContents);
    list.ResetContent();
    for (const TableContent& content : open<OdDbTable>(table_)->contents(range_.top, range_.left)) {
      list.AddString(content.type == TableContent::kBlock ? formatText(Text{0, L"Block - %s"}, nameOfObject(content.block))
                                                          : OdString(Text{0, L"Table Cell Text"}));
    }
    list.SetCurSel(std::min(toSelect, list.GetCount() - 1));
    enableButtons();
  }
  void enableButtons() {
    const CListBox& list = item<CListBox>(kContents);
    const int chosen = list.GetCurSel();
    EnableItems({kUp}, chosen > 0);
    EnableItems({kDown}, chosen >= 0 && chosen + 1 < list.GetCount());
    EnableItems({kDelete}, chosen >= 0);
  }
  void move(int by) {
    const int chosen = item<CListBox>(kContents).GetCurSel();
    auto table = open<OdDbTable>(table_, OdDb::kForWrite);
    std::vector<TableContent> contents = table->contents(range_.top, range_.left);
    if (chosen < 0 || chosen + by < 0 || chosen + by >= int(contents.size())) return;
    std::swap(contents[size_t(chosen)], contents[size_t(chosen + by)]);
    table->setContents(range_.top, range_.left, std::move(contents));
    table = {};
    fill(chosen + by);
  }
  void remove() {
    const int chosen = item<CListBox>(kContents).GetCurSel();
    if (chosen < 0) return;
    {
      auto table = open<OdDbTable>(table_, OdDb::kForWrite);
      for (int row = range_.top; row <= range_.bottom; ++row) {
        for (int column = range_.left; column <= range_.right; ++column) {
          std::vector<TableContent> contents = table->contents(row, column);
          if (chosen >= int(contents.size())) continue;
          contents.erase(contents.begin() + chosen);
          table->setContents(row, column, std::move(contents));
        }
      }
    }
    fill(std::max(chosen - 1, 0));
  }
  void OnOK() override {
    double spacing = 0;
    if (kvdbDisToF(GetDlgItemText(kSpacing).trim(), -1, spacing) != RTNORM) return GotoDlgCtrl(GetDlgItem(kSpacing));
    CellFormat own;
    own.own = CellFormat::kLayout;
    own.layout = IsDlgButtonChecked(kSideBySide) ? CellFormat::kSideBySide
                 : IsDlgButtonChecked(kStacked)  ? CellFormat::kStacked
                                                 : CellFormat::kFlow;
    if (spacing >= 0) {
      own.own |= CellFormat::kHorizontalSpacing | CellFormat::kVerticalSpacing;
      own.margins[CellFormat::kAcross] = own.margins[CellFormat::kDown] = spacing;
    }
    open<OdDbTable>(table_, OdDb::kForWrite)->setFormat(range_.top, range_.left, own);
    CKvUiDialog::OnOK();
  }

  const OdDbObjectId table_;
  const CellRange range_;
};

}  // namespace

void editCellContents(OdDbObjectId table, const CellRange& range) { CKvTableContentMgrDlg(table, range).DoModal(); }
