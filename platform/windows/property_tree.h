// A list of properties: headings that open and close, and below them rows of a label and a control.
//
//   tree.AddCategory(L"General");
//   tree.AddEdit(9101, L"Name", tool.name);
//   tree.AddCombo(9102, L"Layer").AddString(L"0");
//   tree.AddRow<CKvUiTrueColorComboBox>(9103, L"Color").SetCurrentColor(tool.color);
//
// In a layout file: area PropertyTree 9038 width 300 height 240.
// The controls report to the owner of the list under their own numbers: on(CBN_SELCHANGE, 9102, …).
//
// Records need no handlers. They take what the user gives, show that selected objects differ, open into parts, and have
// a button where a value can be picked:
//
//   tree.AddRecord({.name = L"Radius", .value = shown(radius), .put = [&](const OdString& typed) { … return true; }});
//   tree.AddRecord({.name = L"Center", .value = L"5,3,0", .parts = {x, y, z}, .pick = [&](OdString& value) { … }});
//
// Many rows are added between SetRedraw(false) and SetRedraw(true), then SetPlace lays them out.
//
// Scripts reach each row by its name, also one that is scrolled or folded out of sight: enter Radius 6, press "Pick
// Center".
#pragma once
#include <unordered_map>

#include "core/color.h"
#include "windows/controls.h"
#include "windows/scroll_mark.h"

class CKvUiMRUComboBox;

struct PropertyRecord {
  OdString name, value{};
  bool varies = false;  // the selected objects differ
  bool readOnly = false;
  std::vector<OdString> choices{};                   // a list instead of a text
  std::vector<PropertyRecord> parts{};               // below it, while the user has it open
  std::function<bool(const OdString& typed)> put{};  // false: refused, the old value comes back
  std::function<bool(OdString& value)> pick{};       // in the drawing or a dialog; what it gives goes to put
  int pickPicture = 0;                               // on that button, instead of three dots
  bool onlyPicked = false;                           // nothing can be typed
  bool isNumber = false;
  std::function<OdString(const OdString& value, int by)> step{};  // by arrows: 1 up, -1 down
  std::function<std::unique_ptr<CKvUiMRUComboBox>()> list{};      // fills itself, instead of the choices
  struct {
    OdString name{};                               // "Calculate": the button is called "Calculate Radius"
    int picture = 0;                               // its number
    std::function<bool(OdString& value)> press{};  // as pick
  } more{};                                        // another button, shown while the row has the focus
  OdString tip{};
  std::optional<OdCmEntityColor> swatch{};  // a square of that colour before the value
};

class CPropTree : public CWnd {
 public:
  int AddCategory(std::wstring_view label);  // the rows that follow belong to it
  // A row with a control of any kind that derives from CEdit, CComboBox or CButton.
  template <class T>
  T& AddRow(int id, std::wstring_view label) {
    auto control = std::make_unique<T>();
    T& made = *control;
    add(id, label, kindOf(&made), std::move(control));
    return made;
  }
  CEdit& AddEdit(int id, std::wstring_view label, std::wstring_view value = {}, bool readOnly = false);
  CComboBox& AddCombo(int id, std::wstring_view label, const std::vector<OdString>& entries = {});
  void AddText(int id, std::wstring_view label, std::wstring_view value) { AddEdit(id, label, value, true); }
  int AddRecord(PropertyRecord record);  // the number of its control
  void SetValue(int id, std::wstring_view value, bool varies = false);
  void UpdateRecord(int id, PropertyRecord record);  // its value and what it does; the controls stay as they are
  void RemoveAll();

  void ExpandCategory(int category, bool on = true);
  bool IsExpanded(int category) const;
  void EnsureVisible(int id);                   // opens what it is folded into
  int GetActiveRow() const { return active_; }  // the number of the control that has, or had last, the focus

  // Where the user is, to go on there after the list was filled anew.
  struct Place {
    int scrolled = 0;
    OdString label{};  // of the active row
    int repeat = 0;    // how many rows of that name stand before it
    bool hasFocus = false;
  };
  Place GetPlace();
  void SetPlace(const Place& place);

 protected:
  BOOL OnCommand(WPARAM wParam, LPARAM lParam) override;
  BOOL OnNotify(WPARAM wParam, LPARAM lParam, LRESULT* result) override;
  BOOL PreTranslateMessage(MSG* message) override;
  LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;
  void OnPaint() override;
  void OnSize(UINT type, int width, int height) override;
  void OnLButtonDblClk(UINT flags, CPoint point) override;
  void OnLButtonDown(UINT flags, CPoint point) override;
  BOOL OnMouseWheel(int delta, CPoint point) override;
  void OnMouseMove(UINT flags, CPoint point) override;
  void OnLButtonUp(UINT flags, CPoint point) override;
  OdString GetToolTip(CPoint point) const override;
  void OnDestroy() override;

 private:
  struct Row {
    OdString label;
    std::unique_ptr<CWnd> control;  // null: a heading
    bool open = true;
    int y = -1;                                // where it stands; -1 = out of sight
    std::unique_ptr<PropertyRecord> record{};  // what it does by itself
    std::unique_ptr<CWnd> button{}, more{};    // to pick the value
    std::unique_ptr<CWnd> arrows{};
    int parts = 0, partOf = 0;  // how many rows fold into it; the number of the row it folds into
  };
  static const wchar_t* kindOf(const CEdit*) { return L"Edit"; }
  static const wchar_t* kindOf(const CComboBox*) { return L"ComboBox"; }
  static const wchar_t* kindOf(const CButton*) { return L"Button"; }
  void add(int id, std::wstring_view label, const wchar_t* kind, std::unique_ptr<CWnd> control);
  Row* find(int id);
  const Row* rowAt(CPoint point) const;
  Row* category(int index);
  void addRecord(PropertyRecord record, int partOf);
  Row* withButton(int id);
  bool take(int id);
  void pickValue(int id, bool isMore);
  void place();
  Row* focused();
  static void enter(const Row& row);
  bool goOn(int id, int step);  // to the next row that can be reached, from 0 to the first one; false: there is none
  int labelWidth() const;
  bool isDivider(int x) const;  // between labels and values

  std::vector<Row> rows_;
  std::unordered_map<int, size_t> places_;  // of the rows, by the numbers of their controls
  int scrolled_ = 0, height_ = 0, lastId_ = 30000;
  int active_ = 0;         // the number of the row that has, or had last, the focus
  double labelShare_ = 0;  // of the width, once the user has dragged the line between labels and values
  int longestLabel_ = 0;   // until then most labels fit
  bool isDragging_ = false;
  ScrollMark mark_{false, ScrollMark::kTakesThere};
  bool isTaking_ = false;  // a message about a wrong value takes the focus away, which would take it again
};
