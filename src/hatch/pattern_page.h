// The pattern page of the hatch dialog: pattern, colours and origin.
#pragma once
#include "hatch/create_hatch.h"
#include "hatch/hatch_color_list.h"
#include "hatch/hatch_swatch.h"
#include "hatch/pattern_list.h"
#include "hatch/pattern_questions.h"
#include "windows/tab_dialog.h"

class CKvPaddingDlg final : public CKvUiTabChildDialog {
 public:
  CKvPaddingDlg();

  HatchFill fill;               // as entered by the user
  bool isInPaperUnits = false;  // the scale refers to the paper, not to the model
  // No colour means the current colour; no background.
  OdCmColor color = OdCmEntityColor::fromIndex(257), background = color;
  bool isOriginSpecified = false, isOriginFromExtents = false, storesOrigin = false;
  int corner = 0;  // of the extents
  OdGePoint2d originPoint;

  HatchFill fillInModel() const;
  HatchOrigin origin() const;
  bool take();                         // reads the controls; false after an error message
  void reload();                       // updates the controls after the members have changed
  void showLayer(OdDbObjectId layer);  // the layer whose colour ByLayer shows
  void pickOrigin();
  void keepPattern() const;  // adds the pattern to the recently used ones

 private:
  BOOL OnInitDialog() override;
  void DoDataExchange(CDataExchange& exchange) override;
  void fillLists();
  void showPattern();
  void takePattern();
  void enableControls();
  void showOrigin(int place);
  bool mayBeInPaperUnits() const;
  void choosePenWidth();
  void openPalette();
  bool OnTabChanging() override { return take(); }

  // Draws a line below the recently used patterns.
  class PatternNames final : public CComboBox {
   public:
    int recentCount = 0;

   private:
    void PreSubclassWindow() override;
    void DrawItem(const DRAWITEMSTRUCT& item) override;
  };

  CKvPatternEnum patterns_;
  PatternNames names_, customNames_;
  CHPTrueColorComboBox colors_, backgrounds_;
  HatchSwatch swatch_;
  OdString given_;  // initial pattern name: the pattern of an existing hatch may come from a file that is missing here
};
