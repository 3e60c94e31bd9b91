// Names and descriptions of controls for scripts and console users.
#pragma once
#include "windows/window.h"

std::vector<Window*> controlsOf(Window* top);  // without the child windows of combo boxes, tables and trees
bool isLabel(const Window& window);
OdString nameOf(const Window& window);    // caption, or the label before it
OdString describe(const Window& window);  // one line: id, kind, name, contents
