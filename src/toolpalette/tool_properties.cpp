#include "toolpalette/command_tool.h"
#include "toolpalette/dialogs.h"
#include "toolpalette/tool_rows.h"
#include "windows/device_context.h"

namespace {

constexpr Text needsMacro{0, L"A command tool needs a name and a macro."};

class YbTcToolPropertyDlg final : public CKvUiDialog {
 public:
  explicit YbTcToolPropertyDlg(YbTcTool& tool)
      : CKvUiDialog(9015), tool_(tool), name_(tool.name()), description_(tool.description()) {
    field(kName, name_, text(255), nameTooLong);
    field(kDescription, description_);
  }

 private:
  enum { kPicture = 9006, kName = 9017, kDescription = 9019, kRows = 9038 };

  BOOL OnInitDialog() override {
    tree_.SubclassDlgItem(kRows, this);
    tool_.setupProperties(rows_);
    constexpr int size = 64;
    CMemoryDC dc(size, size, GetSysColor(COLOR_BTNFACE));
    if (const HBITMAP picture = tool_.picture(size, size)) dc.DrawPicture(*picture, CRect{0, 0, size, size});
    item<CStatic>(kPicture).SetBitmap(dc.picture());
    return CKvUiDialog::OnInitDialog();
  }
  void OnOK() override {
    if (!UpdateData()) return;
    if (!name_.empty()) tool_.setName(name_);
    tool_.setDescription(description_);
    EndDialog(IDOK);
  }

  YbTcTool& tool_;
  OdString name_, description_;
  CPropTree tree_;
  ToolRows rows_{tree_};
};

class CommandToolDialog final : public CKvUiDialog {
 public:
  OdString name, description, macro;
  CommandToolDialog() : CKvUiDialog(9040) {
    field(kName, name, text(255), nameTooLong);
    field(kDescription, description);
    field(kMacro, macro);
  }

 private:
  enum { kName = 9041, kDescription, kMacro };
  void OnOK() override {
    if (!UpdateData()) return;
    if (name.empty() || macro.empty()) return void(refuseField(name.empty() ? kName : kMacro, needsMacro));
    CKvUiDialog::OnOK();
  }
};

}  // namespace

// Edits a copy, so that Cancel discards all changes.
bool editToolProperties(YbTcTool& tool) {
  const std::unique_ptr<YbTcObject> copy = YbTcObject::clone(tool, tool.scheme(), true);
  if (!copy || YbTcToolPropertyDlg(static_cast<YbTcTool&>(*copy)).DoModal() != IDOK) return false;
  return tool.copyFrom(*copy);
}

std::unique_ptr<YbTcTool> askForCommandTool() {
  CommandToolDialog dialog;
  if (dialog.DoModal() != IDOK) return nullptr;
  auto tool = std::make_unique<YbTcCommandTool>(getScheme());
  tool->setCommand(dialog.name, dialog.description, dialog.macro);
  return tool;
}
