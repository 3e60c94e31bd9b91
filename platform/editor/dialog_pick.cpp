#include "editor/input.h"
#include "editor/selection.h"
#include "windows/host_dialog.h"

HostStatus CPwUiBaseDialog::pick(const std::function<HostStatus()>& step) {
  clearPickfirst();
  BeginEditorCommand();
  const HostStatus status = step();
  if (status == RTCAN && !kvedManuallyInput())
    CancelEditorCommand();
  else
    CompleteEditorCommand();
  return status;
}
