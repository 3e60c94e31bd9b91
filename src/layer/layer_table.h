// Table of layers with their properties. Clicking a property changes it for all selected layers.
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

  // `name` is the editor for layer names. `hasViewport` adds a column for layers that are frozen in the current
  // viewport.
  void AddColumns(Editor name = {}, bool hasViewport = false);
  void Fill();  // sorted by name, or by the last clicked heading
  void Show(int row);
  void ShowAll();
  bool MakeCurrent(int row);  // shows a message and returns false on failure
  LayerInState& LayerOf(int row) { return layers[size_t(GetItemData(row))]; }

  std::vector<LayerInState> layers;  // indexed by the item data of the rows
  OdString current;                  // name of the layer that is marked as current
  // Called after each change, for dialogs that apply changes immediately.
  std::function<void(const LayerInState&)> onChange;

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

  Change change_;  // the last value that the user chose
};
