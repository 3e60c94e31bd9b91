// Combo boxes whose entries stand for values: each entry has a text and a number, its cargo. "Other…" at the end lets
// the user look for a value that the list lacks.
#pragma once
#include "windows/controls.h"

class CPwUiComboBox : public CComboBox {
 public:
  CPwUiComboBox();

 protected:
  // True: the parent hears nothing of it.
  virtual bool OnDropDown() { return false; }
  virtual bool OnCloseUp() { return false; }
};
using CKvUiComboBox = CPwUiComboBox;

class CKvUiMRUComboBox : public CKvUiComboBox {
 public:
  static constexpr LPARAM kOther = -102;  // the cargo of "Other…"; never the value of a selection
  static constexpr LPARAM kPlain = -103;  // this cargo and lower ones: a text without a picture, like "*Varies*"
  // Sent to the parent before (lParam 1) and after (0) the user looks for another value.
  static constexpr UINT kChoosingOther = WM_USER + 1001;

  CKvUiMRUComboBox();

  void AddItems();  // fills the list anew, the selection stays
  int AddItemToList(std::wstring_view text, LPARAM cargo) { return InsertItemInList(-1, text, cargo); }
  int InsertItemInList(int position, std::wstring_view text, LPARAM cargo);  // -1 = the end, but before "Other…"
  int FindItemByCargo(LPARAM cargo) const;                                   // -1 = none
  LPARAM GetItemCargo(int index) const { return GetItemData(index); }
  LPARAM GetCurrentItemCargo() const { return GetItemData(GetCurSel()); }

  // An entry for a value that the list lacks, by its text; -1: the list can't have it.
  virtual int AddValue(std::wstring_view /*text*/) { return -1; }

  // Which of the fixed entries the list has. Each class tells which it knows.
  void SetUseByLayer(bool on) { use(byLayer_, on); }
  void SetUseByBlock(bool on) { use(byBlock_, on); }
  void SetUseDefault(bool on) { use(default_, on); }
  void SetUseOther(bool on) { use(other_, on); }
  int GetLastSelection() const { return last_; }  // before "Other…" was chosen
  virtual OdString GetOtherName() const { return L"Other..."; }

  // Lets the user look; false: the previous entry is selected again. The list itself asks with 0.
  bool SelectOther(int code = 0);
  void forceSelectOther(int code = 0);  // the same, and the parent hears when the selection has changed

 protected:
  virtual void OnAddItems() {}  // the entries of this list, without "Other…"
  // item: the entry that was chosen, code: from SelectOther, newIndex: the entry to select. False: the user gave up.
  virtual bool OnSelectOther(int /*item*/, int /*code*/, int& /*newIndex*/) { return false; }
  virtual int ImageWidth() const { return 0; }  // of the picture before the text
  virtual void DrawItemImage(CDC&, const CRect&, LPARAM /*cargo*/) {}

  void PreSubclassWindow() override;
  void DrawItem(const DRAWITEMSTRUCT& item) override;

  bool byLayer_ = true, byBlock_ = true, default_ = false, other_ = true;

  void use(bool& flag, bool on);  // switches an entry

 private:
  void settleOther();
  int last_ = -1;
};

class CKvUiStringComboBox : public CKvUiMRUComboBox {
 public:
  CKvUiStringComboBox() { other_ = false; }
};
