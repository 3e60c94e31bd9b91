// A table of layers with their switches. A click on a property changes it for all selected layers.
#pragma once
#include "database/styles/layer_states.h"
#include "windows/edited_list.h"

class LayerTable final : public EditedList {
 public:
  enum Column {
    kName,
    kOn,
    kThawed,
    kUnlocked,
    kColor,
    kLinetype,
    kWeight,
    kTransparency,
    kPlotStyle,
    kPlots,
    kNewViewports,
    kThisViewport
  };

  // How names are changed, and whether the layers are seen through a viewport that may hide some.
  void AddColumns(Editor name = {}, bool hasViewport = false);
  void Fill();  // by name, or as its heading was clicked
  void Show(int row);
  void ShowAll();
  bool MakeCurrent(int row);  // false: it can't be, and the user has been told why
  LayerInState& LayerOf(int row) { return layers[size_t(GetItemData(row))]; }

  std::vector<LayerInState> layers;                   // the data of a row is its place here
  OdString current;                                   // the name of the marked one
  std::function<void(const LayerInState&)> onChange;  // for those who take each change to the drawing at once

 private:
  void OnSize(UINT type, int width, int height) override;
  using Change = std::function<void(LayerInState&)>;
  Editor editorOf(int column);
  Editor asked(int column, std::function<Change(const LayerInState& clicked)> ask);
  bool putFlag(LayerInState& layer, int column, const OdString& text);
  bool hasViewportColumn() const { return GetColumnCount() > kThisViewport; }
  bool isShownFrozen(const LayerInState& layer) const;
  OdString textOf(const LayerInState& layer, int column) const;
  OdString SortedText(int row, int column) const override;

  Change change_;  // what the user has chosen last
};
