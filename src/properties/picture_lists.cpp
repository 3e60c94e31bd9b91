#include "properties/picture_lists.h"

#include "annotation/hatch.h"
#include "block/block_combo_boxes.h"
#include "database/database.h"
#include "database/styles/layer_record.h"
#include "editor/document.h"
#include "hatch/gradient_settings.h"
#include "hatch/hatch_swatch.h"
#include "objects/lamp_names.h"
#include "properties/lamp_colors.h"
#include "windows/color_combo_box.h"
#include "windows/device_context.h"
#include "windows/property_combo_boxes.h"

namespace {

// Returns a property of the layers in the current viewport, or nullopt if they differ.
template <class V>
std::optional<V> ofLayers(const OdDbObjectIdArray& layers, V (OdDbLayerTableRecord::*get)(OdDbObjectId, bool&) const) {
  std::optional<V> common;
  const OdDbObjectId viewport = curDatabase() ? curDatabase()->activeViewportId() : OdDbObjectId();
  for (OdDbObjectId id : layers) {
    const auto layer = open<OdDbLayerTableRecord>(id);
    bool isOverride = false;
    if (!layer) continue;
    const V own = ((*layer).*get)(viewport, isOverride);
    if (common && !(*common == own)) return std::nullopt;
    common = own;
  }
  return common;
}

// Whether the current viewport overrides this property of one of the layers.
template <class V>
bool isOverridden(const OdDbObjectIdArray& layers, V (OdDbLayerTableRecord::*get)(OdDbObjectId, bool&) const) {
  return std::ranges::any_of(layers, [get](OdDbObjectId id) {
    const auto layer = open<OdDbLayerTableRecord>(id);
    bool isOverride = false;
    if (layer) ((*layer).*get)(curDatabase()->activeViewportId(), isOverride);
    return isOverride;
  });
}

class ColorList final : public CKvUiTrueColorComboBox {
 public:
  // `texts` are additional first entries. `followsOthers` adds ByLayer and ByBlock; `canBeNone` adds None, for the
  // background of hatch patterns.
  ColorList(const OdDbObjectIdArray& layers, const std::vector<OdString>& texts, bool followsOthers, bool canBeNone)
      : layers_(layers), texts_(texts), canBeNone_(canBeNone) {
    byLayer_ = byBlock_ = followsOthers;
  }

 private:
  void OnAddItems() override {
    for (size_t i = 0; i < texts_.size(); ++i) AddItemToList(texts_[i], kPlain - 1 - LPARAM(i));
    CKvUiTrueColorComboBox::OnAddItems();
    if (canBeNone_) AddColorToMRU(OdCmEntityColor::fromIndex(257));
    for (const OdCmColor& color : kvuiGetColors()) AddColorToMRU(color);
  }
  OdCmColor GetCurrentLayerColor() const override {
    return ofLayers<OdCmColor>(layers_, &OdDbLayerTableRecord::color).value_or(OdCmEntityColor::fromIndex(7));
  }
  void DrawItemImage(CDC& dc, const CRect& rect, LPARAM cargo) override {
    constexpr LPARAM byLayer = 0;
    if (cargo == byLayer && !ofLayers<OdCmColor>(layers_, &OdDbLayerTableRecord::color)) return;
    CKvUiTrueColorComboBox::DrawItemImage(dc, rect, cargo);
  }
  bool IsViewportOverride(LPARAM cargo) const override {
    return GetItemColor(FindItemByCargo(cargo)).isByLayer() &&
           isOverridden<OdCmColor>(layers_, &OdDbLayerTableRecord::color);
  }

  const OdDbObjectIdArray& layers_;
  const std::vector<OdString> texts_;
  const bool canBeNone_;
};

class LinetypeList final : public CKvUiLineTypeComboBox {
 public:
  explicit LinetypeList(const OdDbObjectIdArray& layers) : layers_(layers) { other_ = false; }

 private:
  void DrawItemImage(CDC& dc, const CRect& rect, LPARAM cargo) override {
    if (!isByLayer(cargo)) return CKvUiLineTypeComboBox::DrawItemImage(dc, rect, cargo);
    const auto linetype = ofLayers<OdDbObjectId>(layers_, &OdDbLayerTableRecord::linetypeObjectId);
    const int entry = linetype ? FindItemByOID(*linetype) : -1;
    if (entry >= 0) CKvUiLineTypeComboBox::DrawItemImage(dc, rect, GetItemCargo(entry));
  }
  bool IsViewportOverride(LPARAM cargo) const override {
    return isByLayer(cargo) && isOverridden<OdDbObjectId>(layers_, &OdDbLayerTableRecord::linetypeObjectId);
  }
  bool isByLayer(LPARAM cargo) const { return equalNoCase(GetLBText(FindItemByCargo(cargo)), L"ByLayer"); }
  const OdDbObjectIdArray& layers_;
};

class LineweightList final : public CKvUiLineWeightComboBox {
 public:
  explicit LineweightList(const OdDbObjectIdArray& layers) : layers_(layers) { default_ = true; }

 private:
  void DrawItemImage(CDC& dc, const CRect& rect, LPARAM cargo) override {
    if (cargo != OdDb::kLnWtByLayer) return CKvUiLineWeightComboBox::DrawItemImage(dc, rect, cargo);
    const auto weight = ofLayers<OdDb::LineWeight>(layers_, &OdDbLayerTableRecord::lineWeight);
    if (weight) CKvUiLineWeightComboBox::DrawItemImage(dc, rect, *weight);
  }
  bool IsViewportOverride(LPARAM cargo) const override {
    return cargo == OdDb::kLnWtByLayer && isOverridden<OdDb::LineWeight>(layers_, &OdDbLayerTableRecord::lineWeight);
  }
  const OdDbObjectIdArray& layers_;
};

class PlotStyleList final : public CKvUiMRUComboBox {
 public:
  PlotStyleList(const OdDbObjectIdArray& layers, const std::vector<OdString>& names) : layers_(layers), names_(names) {
    other_ = false;
  }

 private:
  void OnAddItems() override {
    for (size_t i = 0; i < names_.size(); ++i) AddItemToList(names_[i], LPARAM(i));
  }
  bool IsViewportOverride(LPARAM cargo) const override {
    return equalNoCase(names_[size_t(cargo)], L"ByLayer") &&
           isOverridden<OdDbObjectId>(layers_, &OdDbLayerTableRecord::plotStyleNameId);
  }
  const OdDbObjectIdArray& layers_;
  const std::vector<OdString> names_;
};

class LampList final : public CKvUiMRUComboBox {
 public:
  LampList() { other_ = false; }

 private:
  void OnAddItems() override {
    for (size_t i = 0; i < std::size(lampNames); ++i) AddItemToList(OdString(lampNames[i]), LPARAM(i));
  }
  int ImageWidth() const override { return 16; }
  void DrawItemImage(CDC& dc, const CRect& rect, LPARAM cargo) override {
    paintColorSwatch(dc, rect, lampSwatch(int(cargo)));
  }
};

class GradientList final : public CKvUiMRUComboBox {
 public:
  explicit GradientList(const ObjectProperty& property) : property_(property) { other_ = false; }

 private:
  void OnAddItems() override {
    const std::vector<OdString> names = property_.valueNames();
    for (size_t i = 0; i < names.size(); ++i) AddItemToList(names[i], LPARAM(i));
  }
  int ImageWidth() const override { return 18; }
  void DrawItemImage(CDC& dc, const CRect& rect, LPARAM cargo) override {
    OdDbHatch sample;
    GradientSettings gradient;
    gradient.applyToHatch(sample);
    if (property_.change(sample, int(cargo)) != eOk) return;
    gradient.fromHatch(sample);
    if (const HBITMAP picture = gradientPicture(gradient, rect.Width(), rect.Height())) dc.DrawPicture(*picture, rect);
  }
  const ObjectProperty& property_;
};

}  // namespace

MakeList plotStyleList(const OdDbObjectIdArray& layers, const std::vector<OdString>& names) {
  return [&layers, names] { return std::make_unique<PlotStyleList>(layers, names); };
}

MakeList lampList() {
  return [] { return std::make_unique<LampList>(); };
}

MakeList pictureListFor(const PropertyLine& line, const OdDbObjectIdArray& layers,
                        const std::function<void(const OdString&)>& useBlock) {
  switch (line.kind) {
    case PropertyKind::kColor: {
      const OdString name = line.own ? line.own->name() : OdString();
      const bool canBeNone = name == L"BackgroundColor" || name == L"CellBackground";
      const bool followsOthers = !canBeNone && !name.starts_with(L"Gradient") && name != L"FilterColor";
      return [=, &layers, texts = line.property().valueNames()] {
        return std::make_unique<ColorList>(layers, texts, followsOthers, canBeNone);
      };
    }
    case PropertyKind::kLayer:  // objects can be moved to frozen layers
      return [takesFrozen = line.own != nullptr] { return std::make_unique<CKvUiLayerComboBox>(takesFrozen); };
    case PropertyKind::kChoice:
      if (!line.own || line.own->name() != L"GradientName") return {};
      return [own = line.own] { return std::make_unique<GradientList>(*own); };
    case PropertyKind::kLinetype:
      return [&layers] { return std::make_unique<LinetypeList>(layers); };
    case PropertyKind::kLineweight:
      return [&layers] { return std::make_unique<LineweightList>(layers); };
    case PropertyKind::kArrowhead:
      return [useBlock] {
        auto list = std::make_unique<CKvUiCmdArrowHeadComboBox>();
        list->SetUseOrigin2(true);
        if (useBlock)
          list->setPaletteMode(useBlock);
        else
          list->SetUseOther(false);
        return list;
      };
    default:
      return {};
  }
}
