// Help beside a dialog: what its command does, and what the control with the focus is for. F1 and the Help button open
// it in every dialog; without a desktop the text is printed.
#pragma once
#include "windows/cwnd.h"

struct CommandHelp {
  OdString name, description;  // the description is empty if there is none
};
// Describes a command in one sentence; without a name, the running one. Set by the program.
extern CommandHelp (*helpOnCommand)(const OdString& name);
// The command that an open dialog belongs to, if not the running one. Set for dialogs that palettes open.
extern OdString helpTopic;

// Explains a control, or all controls of its window if this one has no tip. While the window is open it follows the
// focus.
void showHelp(const CWnd& about, const OdString& command = {});
