// Uses the same colour and lineweight for all objects of a plot file, instead of its pens.
#pragma once
#include "core/color.h"
#include "windows/host_dialog.h"

struct CLineProperty {
  int lineweight = OdDb::kLnWtByLayer;
  int color = 256;  // colour index
  bool drawsOutlines = true;
};

class CDlgPLTSetting final : public CKvUiDialog {
 public:
  explicit CDlgPLTSetting(const CLineProperty& settings, CWnd* parent = nullptr);
  const CLineProperty& settings() const { return settings_; }

 private:
  BOOL OnInitDialog() override;

  CLineProperty settings_;
};
