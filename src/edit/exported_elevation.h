// An entry point for other modules, which look it up by name in this library.
#pragma once

class SelectionSet;

extern "C" {
// Moves the objects to this elevation above the UCS, flattening non-planar ones. Removes those that aren't parallel to
// the UCS from the selection. Returns the number of changed objects.
unsigned procForChangez(SelectionSet& objects, double elevation);
}
