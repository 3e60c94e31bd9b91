#include "controls/tip_combo_box.h"

#include "windows/device_context.h"
#include "windows/notification.h"
#include "windows/text_tip.h"

int CLMTipComboBox::tipDisplayTime = 9000;

class CLMTipComboBox::List final : public CListBox {
 public:
  explicit List(CLMTipComboBox& box) : box_(box) {}

  OdString GetToolTip(CPoint point) const override {
    const int item = ItemFromPoint(point);
    if (item < 0) return {};
    const auto tip = box_.tipTexts_.find(item);
    if (tip != box_.tipTexts_.end()) return tip->second;
    return textIfTruncated(*this, GetText(item), GetItemRect(item).Width());
  }

 private:
  void OnMouseMove(UINT keys, CPoint point) override {
    CListBox::OnMouseMove(keys, point);
    TrackMouse();
    const int item = ItemFromPoint(point);
    if (item < 0 || item == std::exchange(last_, item)) return;
    const CString text = GetToolTip(point);
    if (text.empty())
      box_.tip_->hide(*this);
    else
      box_.tip_->show(*this, GetItemRect(item), text, tipDisplayTime);
  }
  void OnMouseLeave() override { leave(); }
  void OnShowWindow(BOOL shown) override {
    if (shown)
      box_.alignDropList();
    else
      leave();
    CListBox::OnShowWindow(shown);
  }
  void leave() {
    last_ = -1;
    box_.tip_->hide(*this);
  }
  // Disabled entries can't be selected.
  void OnLButtonDown(UINT keys, CPoint point) override {
    if (!box_.isDisabled(ItemFromPoint(point))) CListBox::OnLButtonDown(keys, point);
  }
  void OnLButtonUp(UINT keys, CPoint point) override {
    if (!box_.isDisabled(ItemFromPoint(point))) CListBox::OnLButtonUp(keys, point);
  }

  CLMTipComboBox& box_;
  int last_ = -1;  // entry whose tip was last shown
};

class CLMTipComboBox::Field final : public CEdit {
 public:
  explicit Field(CLMTipComboBox& box) : box_(box) {}
  OdString GetToolTip(CPoint) const override {
    return textIfTruncated(*this, GetWindowText(), GetClientRect().Width());
  }

 private:
  void OnMouseMove(UINT keys, CPoint point) override {
    CEdit::OnMouseMove(keys, point);
    TrackMouse(true);
    TrackMouse(false);
  }
  void OnMouseHover(CPoint point) override {
    if (const CString text = GetToolTip(point); box_.showTips_ && !text.empty())
      box_.tip_->show(*this, GetClientRect(), text, tipDisplayTime);
  }
  void OnMouseLeave() override { box_.tip_->hide(*this); }
  CLMTipComboBox& box_;
};

CLMTipComboBox::CLMTipComboBox() = default;
CLMTipComboBox::~CLMTipComboBox() = default;

void CLMTipComboBox::PreSubclassWindow() {
  tip_ = std::make_unique<CPwUiTextTip>();
  list_ = std::make_unique<List>(*this);
  list_->SubclassWindow(list().m_hWnd);
  field_ = std::make_unique<Field>(*this);
  field_->SubclassWindow(edit().m_hWnd);
}

bool CLMTipComboBox::setItemTip(int index, const wchar_t* text) {
  if (!list().m_hWnd) return false;
  if (text)
    tipTexts_[index] = text;
  else
    tipTexts_.erase(index);
  return true;
}

bool CLMTipComboBox::setItemDisabled(int index, bool keep) {
  if (index < 0 || index >= GetCount()) return false;
  if (!isDisabled(index))
    disabledItems_.push_back(index);
  else if (!keep)
    std::erase(disabledItems_, index);
  return true;
}

bool CLMTipComboBox::isDisabled(int index) const {
  return std::find(disabledItems_.begin(), disabledItems_.end(), index) != disabledItems_.end();
}

void CLMTipComboBox::alignDropList() const {
  const int wider = GetDroppedWidth() - GetClientRect().Width();
  const int offset = dropAlign_ == kRightEdges ? wider : dropAlign_ == kCentered ? wider / 2 : 0;
  CRect place = list().GetWindowRect();
  place.OffsetRect(-offset, 0);
  list().MoveWindow(place);
}

CRect CLMTipComboBox::fieldRect() const {
  constexpr int arrowWidth = 18;
  const CRect client = GetClientRect();
  return {2, 2, client.right - arrowWidth, client.bottom - 2};
}

OdString CLMTipComboBox::GetToolTip(CPoint) const {
  const auto tip = tipTexts_.find(GetCurSel());
  if (tip != tipTexts_.end()) return tip->second;
  return textIfTruncated(*this, GetWindowText(), fieldRect().Width());
}

void CLMTipComboBox::OnMouseMove(UINT keys, CPoint point) {
  TrackMouse(true);
  TrackMouse(false);
  CComboBox::OnMouseMove(keys, point);
}

void CLMTipComboBox::OnMouseHover(CPoint point) {
  if (!showTips_ || !tip_) return;
  if (const CString text = GetToolTip(point); !text.empty()) tip_->show(*this, fieldRect(), text, tipDisplayTime);
}

void CLMTipComboBox::OnMouseLeave() {
  if (tip_) tip_->hide(*this);
}

BOOL CLMTipComboBox::OnMouseWheel(int delta, CPoint point) {
  const int before = GetCurSel();
  const BOOL answer = CComboBox::OnMouseWheel(delta, point);
  for (int index : disabledItems_)
    if (index == GetCurSel()) SetCurSel(index + (delta < 0 ? 1 : -1));
  if (GetCurSel() < 0) SetCurSel(before);  // all entries in that direction are disabled
  return answer;
}

void CLMTipComboBox::DrawItem(const DRAWITEMSTRUCT& item) {
  if (item.itemID < 0 || item.itemID >= GetCount()) return;
  CDC& dc = *item.dc;
  const bool selected = item.itemState & ODS_SELECTED && !isDisabled(item.itemID);
  const COLORREF before = dc.GetTextColor();
  dc.FillSolidRect(item.rcItem, selected ? GetSysColor(COLOR_HIGHLIGHT) : GetSysColor(COLOR_WINDOW));
  dc.SetTextColor(item.itemState & ODS_DISABLED ? GetSysColor(COLOR_GRAYTEXT)
                  : selected                    ? GetSysColor(COLOR_HIGHLIGHTTEXT)
                                                : before);
  dc.SetBkMode(TRANSPARENT);
  dc.DrawText(GetLBText(item.itemID), item.rcItem, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
  dc.SetTextColor(before);
}
