// A table whose cells can be edited in place: as text, with a drop-down list, with a dialog, or by a click that toggles
// them. With the keyboard, Left and Right choose a column, Space and F2 edit its cell. A new value is applied to all
// selected rows. Clicking a heading sorts the table.
//
//   list_.AddColumn(L"Name", 130, list_.typed([this](LPARAM row, const OdString& text) { return rename(row, text); }));
//   list_.AddColumn(L"Unit", 80, list_.chosen({L"mm", L"m"}, put));
//   list_.AddColumn(L"Layer", 130, list_.named([] { return layerNames(); }, put));                  // or typed
//   list_.AddColumn(L"Linetype", 90, list_.asked([](OdString& text) { return chooseIt(text); }, put));
//   list_.AddColumn(L"On", 40, list_.switched(L"1", L"0", put));
//   list_.AddColumn(L"Uses", 50);                                   // read-only
//   list_.KeepWidths();                                             // needs SetDialogName
//
// put(row, text) is called with the item data of each row that gets the value; it may update the row. If it returns
// false, the value is rejected: the cell keeps its old text, and the user can correct typed text.
#pragma once
#include "windows/list_view.h"

class CComboBox;
class LabelEdit;

class EditedList : public CListCtrl {
 public:
  using Put = std::function<bool(LPARAM row, const OdString& text)>;
  struct Editor {
    std::function<void(EditedList& list, int row, int column)> begin{};
    Put put{};
    bool waits = false;  // the first click only selects the row
    bool onlyThisRow = false;
    bool isSwitch = false;
    bool isForF2 = false;  // edited with F2 only; clicks just select the row
  };

  EditedList();
  ~EditedList() override;

  using CListCtrl::AddColumn;
  int AddColumn(std::wstring_view heading, int width, Editor editor, int format = LVCFMT_LEFT);
  static Editor typed(Put put);
  static Editor chosen(std::vector<OdString> choices, Put put);
  static Editor chosen(std::function<std::vector<OdString>(LPARAM row)> choices, Put put);
  static Editor named(std::function<std::vector<OdString>()> names, Put put);
  static Editor asked(std::function<bool(OdString& text)> ask, Put put);  // false: cancelled
  static Editor switched(std::wstring_view on, std::wstring_view off, Put put);

  // Draws a sample in front of the cell's text: windows/cell_samples.h.
  void SetSample(int column, std::function<void(CDC& dc, const CRect& place, const OdString& text)> sample) const;
  // Shows images of the image list instead of these texts. Scripts and sorting still use the texts.
  void SetPictures(int column, std::map<OdString, int> pictures) const;
  void SetColumnTip(int column, std::wstring_view tip) const;  // explains an abbreviated heading
  void EditCell(int row, int column);                          // same as a click on the cell
  void MarkColumn(int column);                                 // shows the selection only in this column
  void SortByColumn(int column, bool ascending = true);
  void SortAgain() { SortByColumn(sorted_, ascending_); }  // after the rows were refilled
  // Saves column widths and sort order with the dialog's settings.
  void KeepWidths();

 protected:
  void OnLButtonDown(UINT flags, CPoint at) override;
  void OnLButtonDblClk(UINT flags, CPoint at) override;
  void OnKeyDown(int key) override;
  BOOL PreTranslateMessage(MSG* message) override;
  void OnDestroy() override;
  // Sort key of a cell, if it differs from the cell's text.
  virtual OdString SortedText(int row, int column) const { return GetItemText(row, column); }

 private:
  void type(int row, int column, const OdString& text);
  bool give(int row, int column, const OdString& text);  // false if all rows rejected it
  void chooseName(int row, int column, const std::vector<OdString>& names);
  void showNames(int row, int column, const OdString& text);
  void endNames(bool accept, bool byEnter = false);
  bool leaveCell();
  bool isCellOpen() const;
  bool mayCorrect() const;
  bool hasEditor(int column) const;
  bool takesClicks(int column) const;

  std::vector<Editor> editors_;
  std::unique_ptr<LabelEdit> edit_;
  std::unique_ptr<CComboBox> names_;  // combo box over the cell that is being edited
  int namedRow_ = -1, namedColumn_ = -1;
  OdString refusedName_;
  int clicked_ = -1;  // column of the last click, or chosen with an arrow key
  bool isChosenByKey_ = false;
  int sorted_ = -1;
  bool ascending_ = true, keepsWidths_ = false;
};
