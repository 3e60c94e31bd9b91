#include "core/scoped_value.h"
#include "editor/input.h"
#include "editor/selection.h"
#include "editor/session.h"
#include "windows/host_dialog.h"
#include "windows/window.h"

namespace {

// Moves the focus from the pick button to the default button, so that Enter accepts the result instead of picking
// again.
void leavePickButton() {
  Window* pressed = focusWindow();
  if (!pressed || !isPushButton(*pressed)) return;
  Window* next = defaultButton(pressed->topLevel());
  if (next && next->id != IDCANCEL && next->isShown() && next->isEnabled()) setFocus(next);
}

}  // namespace

HostStatus CPwUiBaseDialog::pick(const std::function<HostStatus()>& step) {
  clearPickfirst();
  BeginEditorCommand();
  HostStatus status;
  {
    EditorSession& asking = session();
    // Marks the session as busy, also for dialogs opened without a command.
    const ScopedValue busy(asking.evaluating, asking.evaluating + 1);
    status = step();
  }
  if (status == RTCAN && !kvedManuallyInput())
    CancelEditorCommand();
  else
    CompleteEditorCommand();
  if (status == RTNORM) leavePickButton();
  return status;
}
