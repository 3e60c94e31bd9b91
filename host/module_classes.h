// Commands that the module has classes for but doesn't register: the host offers them in a group of its own, before
// commands of its own that have the same names.
#pragma once

void addModuleClasses();  // once the module has started
void removeModuleClasses();
