// What the tool palettes ask in dialogs.
#pragma once
#include "core/translation.h"
#include "toolpalette/scheme.h"
#include "windows/host_dialog.h"

constexpr Text nameTooLong{27575, L"The name must be shorter than 256 characters."};

// How a palette shows its tools.
class CXViewOptionDlg final : public CKvUiDialog {
 public:
  explicit CXViewOptionDlg(const YbTcPalette& palette);
  YbTcPalette::ViewMode mode;
  int imageSize;
  int scope = 0;  // 1: all palettes

 private:
  BOOL OnInitDialog() override;
  void OnHScroll(int code, int position, CWnd* bar) override;
  void OnOK() override;
  void showPicture();
  const YbTcTool* tool_ = nullptr;
};

// True after OK: the tool has its new properties.
bool editToolProperties(YbTcTool& tool);
// A tool for a command that the user describes; null when he gave up.
std::unique_ptr<YbTcTool> askForCommandTool();
void customizePalettes();
