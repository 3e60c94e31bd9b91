#pragma once
#include "app/command.h"

class CKvsubViewCmd final : public RxCommand {
 public:
  int execute() override;

 private:
  static HostStatus promptListViews();
  static HostStatus promptDeleteViews();
  static HostStatus promptOrthographicView();
  static HostStatus promptRestoreView();
  static HostStatus promptSaveView();
  static HostStatus promptSaveWindowView();

  static HostStatus promptViewSettings();
  static HostStatus promptCategorizeView();
  static HostStatus promptLayerSnapshot();
  static HostStatus promptUcsWithView();
  static HostStatus promptViewVisualStyle();
  static HostStatus askForView(const OdString& prompt, OdString& name);  // asks for an existing view
};
