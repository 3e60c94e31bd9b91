#include "core/held.h"
#include "editor/input.h"
#include "editor/selection.h"
#include "editor/session.h"
#include "windows/host_dialog.h"
#include "windows/window.h"

namespace {

// Enter after a pick takes over what was picked, and doesn't pick once more.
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
    const Held busy(asking.evaluating, asking.evaluating + 1);  // also in a dialog that no command has opened
    status = step();
  }
  if (status == RTCAN && !kvedManuallyInput())
    CancelEditorCommand();
  else
    CompleteEditorCommand();
  if (status == RTNORM) leavePickButton();
  return status;
}
