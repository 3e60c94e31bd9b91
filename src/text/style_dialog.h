// The dialog of text styles.
#pragma once
#include "core/text.h"
#include "database/id.h"

// Opens it. With a preset it starts at that style as if it were current. Gives back the style that it ended with.
OdString runTextStyleDialog(const OdString& preset = {});
// The same for other dialogs, which have a style of their own: the current one stays. Null stands for that.
OdDbObjectId chooseTextStyle(OdDbObjectId style);
