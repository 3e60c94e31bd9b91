#include "app/command.h"
#include "draw/mirror_drawing.h"
#include "settings/drafting_pages.h"
#include "windows/controls.h"
#include "windows/pictures.h"

namespace {

enum Control {
  kOn = 15843,
  kAcrossX = 15844,
  kAcrossY = 15845,
  kPicture = 15846,
  kPicked = 15847,
  kPick = 15858,
  kAll = 15859,
  kNone = 15860,
};
constexpr BitBox commandBoxes[] = {{15848, kMirrorLine},    {15849, kMirrorCircle}, {15850, kMirrorRectangle},
                                   {15851, kMirrorPolygon}, {15852, kMirrorRay},    {15853, kMirrorPolyline},
                                   {15854, kMirrorEllipse}, {15857, kMirrorArc},    {15855, kMirrorXline},
                                   {15856, kMirrorSpline}};

class MirrorDrawingPage final : public DraftingPage {
 public:
  MirrorDrawingPage() {
    on(BN_CLICKED, {kAcrossX, kAcrossY}, &MirrorDrawingPage::showPicture);
    on(BN_CLICKED, {kPicked, kPick}, &MirrorDrawingPage::pickAxis);
    on(BN_CLICKED, {kAll, kNone}, [this](int id) { showBits(commandBoxes, id == kAll ? -1 : 0); });
  }

 private:
  BOOL OnInitDialog() override {
    const BOOL result = DraftingPage::OnInitDialog();
    CheckDlgButton(kOn, isMirrorDrawing());
    showBits(commandBoxes, mirroredCommands());
    showAxis();
    return result;
  }

  void showAxis() {
    const MirrorAxis axis = mirrorAxis();
    CheckDlgButton(kAcrossX, axis == MirrorAxis::kUcsX);
    CheckDlgButton(kAcrossY, axis == MirrorAxis::kUcsY);
    CheckDlgButton(kPicked, axis == MirrorAxis::kPicked);
    showPicture();
  }
  void showPicture() {
    const int picture = IsDlgButtonChecked(kAcrossX) ? 981 : IsDlgButtonChecked(kAcrossY) ? 982 : 983;
    item<CStatic>(kPicture).SetBitmap(LoadPicture(picture, 96, 96));
  }

  // The axis is applied immediately, even if the user then cancels the dialog.
  void pickAxis() {
    BeginEditorCommand();
    runCommandObject("CKvPickMirrDrawAxis");
    CompleteEditorCommand();
    showAxis();
  }

  void apply() override {
    if (IsDlgButtonChecked(kAcrossX)) setMirrorAxis(MirrorAxis::kUcsX);
    if (IsDlgButtonChecked(kAcrossY)) setMirrorAxis(MirrorAxis::kUcsY);
    setMirroredCommands(bitsOf(commandBoxes));
    setMirrorDrawing(IsDlgButtonChecked(kOn));
  }
};

}  // namespace

DraftingPagePointer mirrorDrawingPage() { return std::make_unique<MirrorDrawingPage>(); }
