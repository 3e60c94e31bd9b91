// Dialogs of the tool palettes.
#pragma once
#include "core/translation.h"
#include "toolpalette/scheme.h"
#include "windows/host_dialog.h"

constexpr Text nameTooLong{27575, L"The name must be shorter than 256 characters."};

// View Options dialog: how a palette displays its tools.
class CXViewOptionDlg final : public CKvUiDialog {
 public:
  explicit CXViewOptionDlg(const YbTcPalette& palette);
  YbTcPalette::ViewMode mode;
  int imageSize;
  int scope = 0;  // 1 applies the options to all palettes

 private:
  BOOL OnInitDialog() override;
  void OnHScroll(int code, int position, CWnd* bar) override;
  void OnOK() override;
  void showPicture();
  const YbTcTool* tool_ = nullptr;
};

// Returns true if the user accepted; the tool then has its new properties.
bool editToolProperties(YbTcTool& tool);
// Creates a tool for a command that the user describes. Returns null if they cancelled.
std::unique_ptr<YbTcTool> askForCommandTool();
void customizePalettes();
