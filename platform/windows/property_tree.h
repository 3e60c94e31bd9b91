// CPropTree: a property grid with collapsible categories. Each row has a label and a control.
//
//   tree.AddCategory(L"General");
//   tree.AddEdit(9101, L"Name", tool.name);
//   tree.AddCombo(9102, L"Layer").AddString(L"0");
//   tree.AddRow<CKvUiTrueColorComboBox>(9103, L"Color").SetCurrentColor(tool.color);
//
// In a layout file: area PropertyTree 9038 width 300 height 240.
// The parent of the grid gets the notifications of the controls with their own ids: on(CBN_SELCHANGE, 9102, …).
//
// Records need no handlers. They have callbacks for changes, show "varies" if the selected objects differ, can be
// expanded into parts, and can have a button to pick the value:
//
//   tree.AddRecord({.name = L"Radius", .value = shown(radius), .put = [&](const OdString& typed) { … return true; }});
//   tree.AddRecord({.name = L"Center", .value = L"5,3,0", .parts = {x, y, z}, .pick = [&](OdString& value) { … }});
//
// To add many rows, call SetRedraw(false) before and SetRedraw(true) after, then SetPlace to update the layout.
//
// Scripts find rows by name, even if they are scrolled out of view or collapsed: enter Radius 6, press "Pick Center".
#pragma once
#include <unordered_map>

#include "core/color.h"
#include "windows/controls.h"
#include "windows/slim_scroll_bar.h"

class CKvUiMRUComboBox;

struct PropertyRecord {
  OdString name, value{};
  bool varies = false;  // the selected objects differ
  bool readOnly = false;
  std::vector<OdString> choices{};                   // shown as a drop-down list
  std::vector<PropertyRecord> parts{};               // sub-rows, shown while this row is expanded
  std::function<bool(const OdString& typed)> put{};  // applies a new value; false: rejected, the old value is restored
  std::function<bool(OdString& value)> pick{};       // gets a value from the drawing or a dialog; it is passed to `put`
  int pickPicture = 0;                               // picture of the pick button, instead of three dots
  bool onlyPicked = false;                           // read-only except for the pick button
  bool isNumber = false;
  // Spin buttons: value after a step up (1) or down (-1).
  std::function<OdString(const OdString& value, int by)> step{};
  // Creates a combo box that fills itself, instead of `choices`.
  std::function<std::unique_ptr<CKvUiMRUComboBox>()> list{};
  struct {
    OdString name{};                               // e.g. "Calculate"; scripts call the button "Calculate Radius"
    int picture = 0;                               // picture number
    std::function<bool(OdString& value)> press{};  // like `pick`
  } more{};                                        // a second button, visible while the row has the focus
  OdString tip{};
  std::optional<OdCmEntityColor> swatch{};  // colour square before the value
};

class CPropTree : public CWnd {
 public:
  int AddCategory(std::wstring_view label);  // rows added after it belong to this category
  // Adds a row with a control of any class derived from CEdit, CComboBox or CButton.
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
  int AddRecord(PropertyRecord record);  // returns the id of its control
  void SetValue(int id, std::wstring_view value, bool varies = false);
  void UpdateRecord(int id, PropertyRecord record);  // replaces value and callbacks; keeps the controls
  void RemoveAll();

  void ExpandCategory(int category, bool on = true);
  bool IsExpanded(int category) const;
  void EnsureVisible(int id);                   // expands its category and parent row
  int GetActiveRow() const { return active_; }  // id of the control that has, or last had, the focus; 0 if none

  // Scroll position and active row, to be restored after the grid was refilled.
  struct Place {
    int scrolled = 0;
    OdString label{};  // label of the active row
    int repeat = 0;    // number of preceding rows with the same label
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
    std::unique_ptr<CWnd> control;  // null for a category
    bool open = true;
    int y = -1;                                // -1 if it is not visible
    std::unique_ptr<PropertyRecord> record{};  // null for rows with a plain control
    std::unique_ptr<CWnd> button{}, more{};    // pick button and second button
    std::unique_ptr<CWnd> arrows{};
    int parts = 0, partOf = 0;  // parts: number of sub-rows; partOf: id of the parent row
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
  // Focuses the next available row in this direction (id 0: the first); false if there is none.
  bool goOn(int id, int step);
  int labelWidth() const;
  bool isDivider(int x) const;  // the line between labels and values

  std::vector<Row> rows_;
  std::unordered_map<int, size_t> places_;  // index into rows_ by control id
  int scrolled_ = 0, height_ = 0, lastId_ = 30000;
  int active_ = 0;         // id of the row that has, or last had, the focus
  double labelShare_ = 0;  // label column as a share of the width, after the user dragged the divider; else 0
  int longestLabel_ = 0;   // default width of the label column: most labels fit
  bool isDragging_ = false;
  SlimScrollBar mark_{false, SlimScrollBar::kScrollsToMouse};
  // Guards against reentrance: a message about a wrong value takes the focus, which would apply the value again.
  bool isTaking_ = false;
};
