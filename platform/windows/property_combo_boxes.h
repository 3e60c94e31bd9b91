// Combo boxes for object and style properties: lineweight, linetype, layer, plot style, arrowhead, leader block.
// Colours: windows/color_combo_box.h.
#pragma once
#include "core/translation.h"
#include "database/id.h"
#include "windows/item_combo_box.h"

// The cargo is the lineweight in 1/100 mm, -1 ByLayer, -2 ByBlock, -3 Default. The latter come first, if enabled.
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
// "ByLayer", "0.25 mm", or inches depending on LWUNITS.
OdString lineWeightLabel(int weight);

// The linetypes of the drawing; the cargo is an index into the list of ids. Linetypes of external references can be
// included for searching only.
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
// Dialog to load and choose a linetype, set by the services. If null, the list has no "Other…".
extern bool (*chooseLinetype)(OdDbObjectId& linetype, bool byLayerAndBlock);

// The layers of the drawing. Layers that can't be chosen are grey; names with overrides in the current viewport get a
// different background.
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

// Cargo: 0 to 19 are the standard arrowheads in the order of arrowheadBlocks, higher values are user blocks.
extern const Text arrowheadNames[20];
class CKvUiArrowHeadComboBox : public CKvUiMRUComboBox {
 public:
  static constexpr int kFirstUserArrow = 20;
  int AddArrowHeadToMRU(std::wstring_view blockName);  // returns its index
  OdString GetArrowHeadBlock(int index) const;         // "" = closed filled, "_Dot", or a user block
  int FindArrowHead(std::wstring_view blockName) const;
  OdString GetOtherName() const override { return L"User arrow..."; }
  void SetUseOrigin2(bool on) { use(origin2_, on); }  // the second origin indicator, hidden by default

 protected:
  void OnAddItems() override;
  int ImageWidth() const override { return 24; }
  void DrawItemImage(CDC& dc, const CRect& rect, LPARAM cargo) override;
  std::vector<OdString> userBlocks_;

 private:
  bool origin2_ = false;
};

extern const Text predefBlockNames[6];
// Cargo: 0 to 5 are the standard callouts and tags of multileaders, 6 is "User block...", higher values are user
// blocks.
class CKvUiPredefBlockComboBox : public CKvUiMRUComboBox {
 public:
  static constexpr int kUserBlock = 6;
  CKvUiPredefBlockComboBox() { other_ = false; }         // the dialog that uses the list handles "User block..." itself
  int AddPredefBlockToMRU(std::wstring_view blockName);  // returns its index
  OdString GetOtherName() const override { return L"User block..."; }

 protected:
  void OnAddItems() override;
  std::vector<OdString> userBlocks_;
};
