// How people and scripts call a control, and what they are told of it.
#pragma once
#include "windows/window.h"

std::vector<Window*> controlsOf(Window* top);  // without the inner parts of combo boxes, tables and trees
bool isLabel(const Window& window);
OdString nameOf(const Window& window);    // its own caption, or the label before it
OdString describe(const Window& window);  // one line: number, kind, name, contents
