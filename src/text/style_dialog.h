// The text style dialog.
#pragma once
#include "core/text.h"
#include "database/id.h"

// Opens the dialog with `preset` or the current style selected. Returns the name of the style selected at the end.
OdString runTextStyleDialog(const OdString& preset = {});
// For dialogs that select a text style: doesn't change the current one. Null stands for the current style.
OdDbObjectId chooseTextStyle(OdDbObjectId style);
