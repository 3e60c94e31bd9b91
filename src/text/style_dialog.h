// The dialog of text styles.
#pragma once
#include "core/text.h"

// Opens it. With a preset it starts at that style as if it were current. Gives back the style that it ended with.
OdString runTextStyleDialog(const OdString& preset = {});
