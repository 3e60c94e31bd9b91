// Registers commands that the module implements as classes but doesn't register itself. They are in a command group of
// their own and take precedence over the program's own commands of the same names.
#pragma once

void addModuleClasses();  // call it after the module was started
void removeModuleClasses();
