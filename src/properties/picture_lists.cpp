#include "properties/picture_lists.h"

#include "block/block_combo_boxes.h"
#include "windows/color_combo_box.h"

namespace {

class ColorList final : public CKvUiTrueColorComboBox {
 public:
  // The first entries are `texts`. Some colours don't follow layers and blocks, and what lies behind a pattern may have
  // none.
  ColorList(const OdCmColor& layerColor, const std::vector<OdString>& texts, bool followsOthers, bool canBeNone)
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
  OdCmColor GetCurrentLayerColor() const override { return layerColor_; }

  const OdCmColor layerColor_;
  const std::vector<OdString> texts_;
  const bool canBeNone_;
};

}  // namespace

MakeList pictureListFor(const PropertyLine& line, const OdCmColor& layerColor,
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
