// Writes standard .dwg files, which other programs can read.
#pragma once
#include "database/files/drawing_writer.h"

// Returns the contents of the whole file. leftOut returns the number of entities that the version can't store. `meanwhile`
// runs on the calling thread while other threads write the objects.
std::string dwgFile(const OdDbDatabase& drawing, FileForm form, int& leftOut, const std::function<void()>& meanwhile);
