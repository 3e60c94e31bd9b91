// Lists of the other properties of objects and styles.
#pragma once
#include "core/translation.h"
#include "database/id.h"
#include "windows/item_combo_box.h"

// Cargo: the lineweight in hundredths of a millimetre, -1 ByLayer, -2 ByBlock, -3 Default. Those that are switched on
// are the first entries.
class CKvUiLineWeightComboBox : public CKvUiMRUComboBox {
 public:
  CKvUiLineWeightComboBox() { other_ = false; }
  int FindItemByLineWeight(int weight) const { return FindItemByCargo(weight); }
  int GetCurrentItemLineWeight() const { return int(GetCurrentItemCargo()); }

 protected:
  void OnAddItems() override;
  int ImageWidth() const override { return 40; }
  void DrawItemImage(CDC& dc, const CRect& rect, LPARAM cargo) override;
};
// "ByLayer", "0.25 mm", or inches when LWUNITS says so.
OdString lineWeightLabel(int weight);

// The linetypes of the drawing; the cargo of an entry is its place in the list of ids. Those of references are there
// only to look for what has them.
class CKvUiLineTypeComboBox : public CKvUiMRUComboBox {
 public:
  void SetUseReferences(bool use) { references_ = use; }
  void setCurSelByOID(OdDbObjectId id) { SetCurSel(FindItemByOID(id)); }
  OdDbObjectId getOIDCurSel() const { return GetItemOID(GetCurSel()); }
  int FindItemByOID(OdDbObjectId id) const;
  OdDbObjectId GetItemOID(int index) const;
  OdString GetOtherName() const override { return L"Other..."; }

 protected:
  void OnAddItems() override;
  bool OnSelectOther(int, int, int& newIndex) override;
  int ImageWidth() const override { return 65; }
  void DrawItemImage(CDC& dc, const CRect& rect, LPARAM cargo) override;

 private:
  bool references_ = false;
  std::vector<OdDbObjectId> ids_;
};
// Lets the user load and choose a linetype. The services set it; without it there is no "Other…".
extern bool (*chooseLinetype)(OdDbObjectId& linetype, bool byLayerAndBlock);

// The layers of the drawing. Grey ones are there to be seen, not to be chosen; names of those that the viewport at work
// shows in its own way stand on a ground of their own.
class CKvUiLayerComboBox : public CKvUiMRUComboBox {
 public:
  explicit CKvUiLayerComboBox(bool takesFrozen) : takesFrozen_(takesFrozen) { other_ = false; }
  static bool canChoose(const class OdDbLayerTableRecord& layer, bool takesFrozen);

 protected:
  void OnAddItems() override;
  void DrawItem(const DRAWITEMSTRUCT& item) override;

 private:
  const bool takesFrozen_;
};

class CKvUiPlotStyleNamesComboBox : public CKvUiMRUComboBox {
 public:
  CKvUiPlotStyleNamesComboBox() { other_ = false; }

 protected:
  void OnAddItems() override;
  void PreSubclassWindow() override;
};

// Cargo: 0 to 19 the arrowheads that every drawing has, in the order of arrowheadBlocks; above them blocks of the user.
extern const Text arrowheadNames[20];
class CKvUiArrowHeadComboBox : public CKvUiMRUComboBox {
 public:
  static constexpr int kFirstUserArrow = 20;
  int AddArrowHeadToMRU(std::wstring_view blockName);  // its entry
  OdString GetArrowHeadBlock(int index) const;         // "" = closed filled, "_Dot", or the user's own
  int FindArrowHead(std::wstring_view blockName) const;
  OdString GetOtherName() const override { return L"User arrow..."; }
  void SetUseOrigin2(bool on) { use(origin2_, on); }  // the second origin indicator, usually left out

 protected:
  void OnAddItems() override;
  int ImageWidth() const override { return 24; }
  void DrawItemImage(CDC& dc, const CRect& rect, LPARAM cargo) override;
  std::vector<OdString> userBlocks_;

 private:
  bool origin2_ = false;
};

extern const Text predefBlockNames[6];
// Cargo: 0 to 5 the callouts and tags of multileaders, 6 the entry for another block, above it blocks of the user.
class CKvUiPredefBlockComboBox : public CKvUiMRUComboBox {
 public:
  static constexpr int kUserBlock = 6;
  CKvUiPredefBlockComboBox() { other_ = false; }         // who uses the list lets the user look
  int AddPredefBlockToMRU(std::wstring_view blockName);  // its entry
  OdString GetOtherName() const override { return L"User block..."; }

 protected:
  void OnAddItems() override;
  std::vector<OdString> userBlocks_;
};
