#include "properties/picture_lists.h"

#include "annotation/hatch.h"
#include "block/block_combo_boxes.h"
#include "hatch/gradient_settings.h"
#include "hatch/hatch_swatch.h"
#include "windows/color_combo_box.h"
#include "windows/device_context.h"

namespace {

class ColorList final : public CKvUiTrueColorComboBox {
 public:
  // The first entries are `texts`. Some colours don't follow layers and blocks, and what lies behind a pattern may have
  // none.
  ColorList(const std::function<OdCmColor()>& layerColor, const std::vector<OdString>& texts, bool followsOthers,
            bool canBeNone)
      : layerColor_(layerColor), texts_(texts), canBeNone_(canBeNone) {
    byLayer_ = byBlock_ = followsOthers;
  }

 private:
  void OnAddItems() override {
    for (size_t i = 0; i < texts_.size(); ++i) AddItemToList(texts_[i], kPlain - 1 - LPARAM(i));
    CKvUiTrueColorComboBox::OnAddItems();
    if (canBeNone_) AddColorToMRU(OdCmEntityColor::fromIndex(257));
    for (const OdCmColor& color : kvuiGetColors()) AddColorToMRU(color);
  }
  OdCmColor GetCurrentLayerColor() const override { return layerColor_(); }

  const std::function<OdCmColor()> layerColor_;
  const std::vector<OdString> texts_;
  const bool canBeNone_;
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

MakeList pictureListFor(const PropertyLine& line, const std::function<OdCmColor()>& layerColor,
                        const std::function<void(const OdString&)>& useBlock) {
  switch (line.kind) {
    case PropertyKind::kColor: {
      const OdString name = line.own ? line.own->name() : OdString();
      const bool canBeNone = name == L"BackgroundColor" || name == L"CellBackground";
      const bool followsOthers = !canBeNone && !name.starts_with(L"Gradient") && name != L"FilterColor";
      return [=, texts = line.property().valueNames()] {
        return std::make_unique<ColorList>(layerColor, texts, followsOthers, canBeNone);
      };
    }
    case PropertyKind::kLayer:  // objects go to frozen layers too
      return [takesFrozen = line.own != nullptr] { return std::make_unique<CKvUiLayerComboBox>(takesFrozen); };
    case PropertyKind::kChoice:
      if (!line.own || line.own->name() != L"GradientName") return {};
      return [own = line.own] { return std::make_unique<GradientList>(*own); };
    case PropertyKind::kLinetype:
      return [] {
        auto list = std::make_unique<CKvUiLineTypeComboBox>();
        list->SetUseOther(false);
        return list;
      };
    case PropertyKind::kLineweight:
      return [] {
        auto list = std::make_unique<CKvUiLineWeightComboBox>();
        list->SetUseDefault(true);
        return list;
      };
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
