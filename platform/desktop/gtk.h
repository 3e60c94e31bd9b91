// Includes GTK after the window headers, because GTK defines TRUE and FALSE as macros.
#pragma once
#include "core/wintypes.h"

#include <gtk/gtk.h>
