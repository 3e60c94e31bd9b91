// A table whose cells the user changes in place: by typing, by a menu of choices, by a dialog, or by a click that
// switches them. What he gives one cell goes to all selected rows. A click on a heading sorts; widths are kept.
//
//   list_.AddColumn(L"Name", 130, list_.typed([this](LPARAM row, const OdString& text) { return rename(row, text); }));
//   list_.AddColumn(L"Unit", 80, list_.chosen({L"mm", L"m"}, put));
//   list_.AddColumn(L"Layer", 130, list_.named([] { return layerNames(); }, put));                  // or typed
//   list_.AddColumn(L"Linetype", 90, list_.asked([](OdString& text) { return chooseIt(text); }, put));
//   list_.AddColumn(L"On", 40, list_.switched(L"1", L"0", put));
//   list_.AddColumn(L"Uses", 50);                                   // can only be read
//   list_.KeepWidths();                                             // where the dialog keeps its place
//
// put(row, text) gets the data of each row that takes the value, and may write the row anew. False refuses the value:
// the cell gets back its own, and a typed text can be corrected.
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
    bool waits = false;  // a first click only selects the row
    bool onlyThisRow = false;
    bool isSwitch = false;
    bool isForF2 = false;  // wherever the last click was; clicks only select
  };

  EditedList();
  ~EditedList() override;

  int AddColumn(std::wstring_view heading, int width, Editor editor, int format = LVCFMT_LEFT);
  int AddColumn(std::wstring_view heading, int width) { return AddColumn(heading, width, Editor()); }
  static Editor typed(Put put);
  static Editor chosen(std::vector<OdString> choices, Put put);
  static Editor chosen(std::function<std::vector<OdString>(LPARAM row)> choices, Put put);
  static Editor named(std::function<std::vector<OdString>()> names, Put put);
  static Editor asked(std::function<bool(OdString& text)> ask, Put put);  // false: the user gave up
  static Editor switched(std::wstring_view on, std::wstring_view off, Put put);

  // What the text of a cell means is drawn before it: windows/cell_samples.h.
  void SetSample(int column, std::function<void(CDC& dc, const CRect& place, const OdString& text)> sample) const;
  // Pictures of the list's images stand for these texts, which scripts and sorting still read.
  void SetPictures(int column, std::map<OdString, int> pictures) const;
  void SetColumnTip(int column, std::wstring_view tip) const;  // what the heading is short for
  void EditCell(int row, int column);                          // as a click does
  void MarkColumn(int column);                                 // of the selected rows only these cells look so
  void SortByColumn(int column, bool ascending = true);
  void SortAgain() { SortByColumn(sorted_, ascending_); }  // after the rows were filled in anew
  void KeepWidths();                                       // in the dialog's settings

 protected:
  void OnLButtonDown(UINT flags, CPoint at) override;
  void OnLButtonDblClk(UINT flags, CPoint at) override;
  void OnKeyDown(int key) override;
  BOOL PreTranslateMessage(MSG* message) override;
  void OnDestroy() override;
  // What the place of a row goes by, where the text of the cell isn't it.
  virtual OdString SortedText(int row, int column) const { return GetItemText(row, column); }

 private:
  void type(int row, int column, const OdString& text);
  bool give(int row, int column, const OdString& text);  // false: refused by all rows
  void chooseName(int row, int column, const std::vector<OdString>& names);
  void showNames(int row, int column, const OdString& text);
  void endNames(bool accept, bool byEnter = false);
  bool leaveCell();
  bool isCellOpen() const;
  bool comesBack() const;
  bool hasEditor(int column) const;
  bool takesClicks(int column) const;

  std::vector<Editor> editors_;
  std::unique_ptr<LabelEdit> edit_;
  std::unique_ptr<CComboBox> names_;  // over the cell that takes one of them
  int namedRow_ = -1, namedColumn_ = -1;
  OdString refusedName_;
  int clicked_ = -1;  // the column
  int sorted_ = -1;
  bool ascending_ = true, keepsWidths_ = false;
};
