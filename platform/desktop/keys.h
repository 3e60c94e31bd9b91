// Converts GTK key codes and modifiers.
#pragma once
#include "gtk.h"

int virtualKey(const GdkEventKey& event);  // virtual key code; 0xE7 for characters without one
int heldKeys(guint state);                 // HotKeyModifier flags of a mouse or keyboard event
