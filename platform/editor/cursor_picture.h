// The picture beside the cursor while a command asks for objects.
#pragma once
#include "core/text.h"

// Name of the command whose picture is shown; empty: none. Use ScopedValue for the duration of the prompt.
extern OdString cursorPicture;
