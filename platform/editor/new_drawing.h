// A drawing that has no file yet. What it names belongs to it alone, and its name to no other one that is open.
#pragma once
#include <memory>

class OdDbDatabase;

extern void (*openNewDrawing)(std::unique_ptr<OdDbDatabase> drawing);  // by the program
