// Combo boxes whose entries represent values: each entry has a text and a numeric value, its cargo. The last entry,
// "Other…", lets the user choose a value that isn't in the list.
#pragma once
#include "windows/controls.h"

class CPwUiComboBox : public CComboBox {
 public:
  CPwUiComboBox();

 protected:
  // Return true to hide the notification from the parent.
  virtual bool OnDropDown() { return false; }
  virtual bool OnCloseUp() { return false; }
};
using CKvUiComboBox = CPwUiComboBox;

class CKvUiMRUComboBox : public CKvUiComboBox {
 public:
  static constexpr LPARAM kOther = -102;  // cargo of "Other…"; never the final selection
  static constexpr LPARAM kPlain = -103;  // entries with this cargo or less have no picture, e.g. "*Varies*"
  // Sent to the parent before (lParam 1) and after (0) the user chooses a value with "Other…".
  static constexpr UINT kChoosingOther = WM_USER + 1001;

  CKvUiMRUComboBox();

  void AddItems();  // refills the list and keeps the selection
  int AddItemToList(std::wstring_view text, LPARAM cargo) { return InsertItemInList(-1, text, cargo); }
  int InsertItemInList(int position, std::wstring_view text, LPARAM cargo);  // -1: at the end, but before "Other…"
  int FindItemByCargo(LPARAM cargo) const;                                   // -1 if there is none
  LPARAM GetItemCargo(int index) const { return GetItemData(index); }
  LPARAM GetCurrentItemCargo() const { return GetItemData(GetCurSel()); }

  // Adds an entry for a value that isn't in the list, given as text. Returns -1 if the list can't have it.
  virtual int AddValue(std::wstring_view /*text*/) { return -1; }

  // Which of the standard entries the list shows. Subclasses support different ones.
  void SetUseByLayer(bool on) { use(byLayer_, on); }
  void SetUseByBlock(bool on) { use(byBlock_, on); }
  void SetUseDefault(bool on) { use(default_, on); }
  void SetUseOther(bool on) { use(other_, on); }
  int GetLastSelection() const { return last_; }  // selection before "Other…" was chosen
  virtual OdString GetOtherName() const { return L"Other..."; }

  // Lets the user choose another value. If they cancel, restores the previous selection and returns false. `code` is
  // passed to OnSelectOther; the list itself uses 0.
  bool SelectOther(int code = 0);
  void forceSelectOther(int code = 0);  // same, and notifies the parent if the selection has changed

 protected:
  virtual void OnAddItems() {}  // adds the entries of this list, except "Other…"
  // Called for "Other…". item: index of the chosen entry; code: as passed to SelectOther; newIndex: entry to select.
  // Returns false if the user cancelled.
  virtual bool OnSelectOther(int /*item*/, int /*code*/, int& /*newIndex*/) { return false; }
  virtual int ImageWidth() const { return 0; }  // width of the picture before the text, 0 if there is none
  virtual void DrawItemImage(CDC&, const CRect&, LPARAM /*cargo*/) {}
  // True for ByLayer if the current viewport overrides the layer: the entry is marked "(VP)".
  virtual bool IsViewportOverride(LPARAM /*cargo*/) const { return false; }

  void PreSubclassWindow() override;
  void DrawItem(const DRAWITEMSTRUCT& item) override;

  bool byLayer_ = true, byBlock_ = true, default_ = false, other_ = true;

  void use(bool& flag, bool on);  // sets a flag and refills the list if it changed

 private:
  void settleOther();
  int last_ = -1;
};

class CKvUiStringComboBox : public CKvUiMRUComboBox {
 public:
  CKvUiStringComboBox() { other_ = false; }
};
