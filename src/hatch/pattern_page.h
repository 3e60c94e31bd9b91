// The page of the hatch dialog that chooses a pattern, its colours and where it begins.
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

  HatchFill fill;               // as the user gives it
  bool isInPaperUnits = false;  // its scale: as large on the sheet as it says
  OdCmColor color = OdCmEntityColor::fromIndex(257), background = color;  // none: the current one; no background
  bool isOriginSpecified = false, isOriginFromExtents = false, storesOrigin = false;
  int corner = 0;  // of the extents
  OdGePoint2d originPoint;

  HatchFill fillInModel() const;
  HatchOrigin origin() const;
  bool take();                         // all of it; false after a message
  void reload();                       // after the members changed
  void showLayer(OdDbObjectId layer);  // whose color ByLayer means
  void pickOrigin();
  void keepPattern() const;  // at the top of its list from now on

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

  // A line parts the patterns that were used last from the others.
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
  OdString given_;  // the pattern at first: that of a hatch may come from a file that is missing here
};
