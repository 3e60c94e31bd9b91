// Opens a new, unsaved drawing under a unique title. Permissions to use the files it refers to apply to this drawing
// only.
#pragma once
#include <memory>

class OdDbDatabase;

extern void (*openNewDrawing)(std::unique_ptr<OdDbDatabase> drawing);  // set by the program
