// The dialog of HATCH, BHATCH, GRADIENT and HATCHEDIT: pattern or gradient, boundaries and options.
#pragma once
#include "boundary/large_selection.h"
#include "boundary/picked_loops.h"
#include "hatch/gradient_page.h"
#include "hatch/pattern_page.h"
#include "hatch/transparency_text.h"

class CKvHatchDlg final : public CKvUiTabMainDialog {
 public:
  explicit CKvHatchDlg(OdDbObjectId edited = {}, bool startsWithGradient = false);

 private:
  BOOL OnInitDialog() override;
  void DoDataExchange(CDataExchange& exchange) override;
  void OnOK() override;
  void OnCancel() override;
  void loadVariables();
  void storeVariables();
  void loadHatch();
  void fillLists();
  void showLists();
  void showLayerColor();
  void enableControls();
  bool canFollow() const;
  void toggleOptions();
  void showMore(bool on) override {
    if (on != showsOptions_) toggleOptions();
  }
  BOOL PreTranslateMessage(MSG* message) override;
  void OnHScroll(int code, int position, CWnd* bar) override;
  void transparencyChosen();
  void transparencyTyped();
  void showTransparency();
  bool takeAll();

  // How the user specifies boundaries; they can switch between these until Enter.
  enum class Method { kPoints, kObjects, kRemoval };
  void changeBoundaries(Method method);
  void prepareSearch();
  HostStatus askBoundaries(Method method);
  HostStatus pickPoint(Method& method);
  HostStatus selectObjects(Method& method);
  HostStatus removeBoundaries(Method& method);
  void openMenu(CPoint onScreen, Method method);
  void chooseFromMenu(int item);
  void runRequestedAction();
  void recreateBoundary();
  void viewSelections();
  void selectBoundarySet();
  void inheritProperties();
  HostStatus selectSource(OdDbObjectId& id) const;
  void takeAllOf(const OdDbHatch& hatch);
  void copyAppearanceOf(const OdDbHatch& hatch);

  bool isNew() const { return !edited_; }
  bool hasGradient() const { return tab_.GetActiveTab() == 1; }
  bool mayThawLayer();
  bool createHatches();
  bool fill(OdDbHatch& hatch) const;
  void preview();

  const OdDbObjectId edited_;
  OdDbObjectId source_;  // the hatch whose properties are inherited
  const bool startsWithGradient_;
  CPwUiTab tab_;
  CKvPaddingDlg patternPage_;
  CKvGradientDlg gradientPage_;
  ConfirmLargeSelection listener_;
  CKvHatchLoopBuilder builder_{false};

  bool isAnnotative_ = false, isAssociative_ = true, isSeparate_ = false;
  bool findsIslands_ = true, retains_ = false;
  int style_ = 1, drawOrder_ = 0, boundaryType_ = 1, takesOrigin_ = 0;
  double gap_ = 0;
  OdString layer_;  // empty: the current layer
  HatchTransparency transparency_;
  int percent_ = 0;  // displayed transparency in percent
  bool picksObjects_ = false, showsOptions_ = true;
  // Command from the context menu. It ends the active prompt and runs directly afterwards.
  std::function<void(Method& method)> chosen_;
  enum { kNothing, kOriginWanted, kPreviewWanted } wanted_ = kNothing;  // action after returning to the dialog
  enum { kKeep, kPolylines, kRegion } newBoundary_ = kKeep;
  bool followsNewBoundary_ = false;
};
