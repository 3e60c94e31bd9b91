// What dynamic input shows at the cursor.
#pragma once
#include "windows/host_dialog.h"

// How coordinates show there, and when.
class CKvdlgPointerInputSet final : public CKvUiDialog {
 public:
  explicit CKvdlgPointerInputSet(CWnd* parent = nullptr);

 private:
  int cartesian_ = 0, absolute_ = 0, shownWhen_ = 0;
};

// Which lengths and angles show while a grip is dragged.
class CKvdlgLabelInputSet final : public CKvUiDialog {
 public:
  explicit CKvdlgLabelInputSet(CWnd* parent = nullptr);

 private:
  BOOL OnInitDialog() override;
  void OnOK() override;
  void enableFields();

  int shown_ = 0;
};

// How large and how transparent all of that is.
class CKvdlgToolPromptFaceSet final : public CKvUiDialog {
 public:
  explicit CKvdlgToolPromptFaceSet(CWnd* parent = nullptr);

 private:
  BOOL OnInitDialog() override;
  void OnHScroll(int code, int position, CWnd* bar) override;
  void fieldChanged(int id) override;

  const OdString widthMessage_, transparencyMessage_;
  int size_ = 0, width_ = 100, transparency_ = 0, scope_ = 0;
};
