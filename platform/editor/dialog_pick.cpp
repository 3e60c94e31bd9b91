#include "core/held.h"
#include "editor/input.h"
#include "editor/selection.h"
#include "editor/session.h"
#include "windows/host_dialog.h"

HostStatus CPwUiBaseDialog::pick(const std::function<HostStatus()>& step) {
  clearPickfirst();
  BeginEditorCommand();
  HostStatus status;
  {
    EditorSession& asking = session();
    const Held busy(asking.evaluating, asking.evaluating + 1);  // also in a dialog that no command has opened
    status = step();
  }
  if (status == RTCAN && !kvedManuallyInput())
    CancelEditorCommand();
  else
    CompleteEditorCommand();
  return status;
}
