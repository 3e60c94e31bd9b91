// An entry point for other modules: they find it in the module's library by name.
#pragma once

class SelectionSet;

extern "C" {
// Puts the objects at this height over the UCS, flattening those that rise. What isn't parallel to the UCS leaves the
// selection. How many were changed.
unsigned procForChangez(SelectionSet& objects, double elevation);
}
