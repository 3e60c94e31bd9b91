#include "core/variables.h"
#include "settings/drafting_pages.h"
#include "settings/dynamic_input_dialogs.h"
#include "windows/controls.h"
#include "windows/pictures.h"

namespace {

enum Control {
  kPointerSettings = 1114,
  kDimensionSettings = 1116,
  kPrompts = 1118,
  kAppearance = 1119,
  kFollows = 1141,
  kRunsOptions = 1142,
  kVariables = 15114,
};
// Bits of DYNMODE; a negative value means off, but keeps the bits.
constexpr BitBox inputBoxes[] = {{1111, 1}, {1112, 2}};
constexpr BitBox typingBoxes[] = {{15112, 4}, {15113, 8}};
constexpr int withoutVariables = 16;                   // bit of AUTOCOMPLETEMODE, like those in typingBoxes
enum Option { kStaysInPlace = 1, kWithoutEnter = 2 };  // bits of DYNOPTION

constexpr struct { int control, picture; } samples[] = {{1121, 218}, {1122, 219}, {1123, 217}};

class DynamicInputPage final : public DraftingPage {
 public:
  DynamicInputPage() {
    field(kPrompts, prompts_, VariableValue{L"DYNPROMPT"});
    on(BN_CLICKED, kPointerSettings, [this] { CKvdlgPointerInputSet(this).DoModal(); });
    on(BN_CLICKED, kDimensionSettings, [this] { CKvdlgLabelInputSet(this).DoModal(); });
    on(BN_CLICKED, kAppearance, [this] { CKvdlgToolPromptFaceSet(this).DoModal(); });
  }

 private:
  BOOL OnInitDialog() override {
    const BOOL result = DraftingPage::OnInitDialog();
    showBits(inputBoxes, std::max(shortVariable(L"DYNMODE"), 0));
    const int typing = shortVariable(L"AUTOCOMPLETEMODE"), options = shortVariable(L"DYNOPTION");
    showBits(typingBoxes, typing);
    CheckDlgButton(kVariables, !(typing & withoutVariables));
    CheckDlgButton(kFollows, !(options & kStaysInPlace));
    CheckDlgButton(kRunsOptions, (options & kWithoutEnter) != 0);
    for (const auto& sample : samples) item<CStatic>(sample.control).SetBitmap(LoadPicture(sample.picture, 56, 56));
    return result;
  }

  void apply() override {
    const int inputs = bitsOf(inputBoxes);
    if (inputs || shortVariable(L"DYNMODE") > 0) lmutads::setVar(L"DYNMODE", inputs);
    const int typing = shortVariable(L"AUTOCOMPLETEMODE") & ~(4 | 8 | withoutVariables);
    lmutads::setVar(L"AUTOCOMPLETEMODE",
                    typing | bitsOf(typingBoxes) | (IsDlgButtonChecked(kVariables) ? 0 : withoutVariables));
    lmutads::setVar(L"DYNOPTION", (IsDlgButtonChecked(kFollows) ? 0 : int(kStaysInPlace)) |
                                      (IsDlgButtonChecked(kRunsOptions) ? int(kWithoutEnter) : 0));
  }

  bool prompts_ = true;
};

}  // namespace

DraftingPagePointer dynamicInputPage() { return std::make_unique<DynamicInputPage>(); }
