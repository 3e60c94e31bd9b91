// The Settings page of the UCS dialog: the UCS icon, and how viewports use coordinate systems.
#include "core/variables.h"
#include "ucs/ucs_pages.h"
#include "ucs/viewport_icons.h"

namespace {

class UcsSettingsPage final : public CKvUiTabChildDialog {
  enum { kIconOn = 621, kAtOrigin, kForAll, kWithViewport, kFollows };

 public:
  UcsSettingsPage() {
    field(kIconOn, iconOn_);
    field(kAtOrigin, atOrigin_);
    field(kForAll, forAll_);
    field(kWithViewport, withViewport_, VariableValue{L"UCSVP"});
    field(kFollows, follows_, VariableValue{L"UCSFOLLOW"});
  }

 private:
  void OnMainDialogOK() override {
    UpdateData(true);
    const int icon = int(iconOn_) + 2 * int(atOrigin_);
    if (forAll_) setUcsIconOnViewports(icon, viewportsOnScreen());
    lmutads::setVar(L"UCSICON", icon);
    saveFields();
  }

  bool iconOn_ = shortVariable(L"UCSICON") & 1, atOrigin_ = shortVariable(L"UCSICON") & 2;
  bool forAll_ = false, withViewport_ = true, follows_ = false;
};

}  // namespace

std::unique_ptr<CKvUiTabChildDialog> ucsSettingsPage() { return std::make_unique<UcsSettingsPage>(); }
