// Writes standard .dwg files, which other programs can read.
#pragma once
#include "database/files/drawing_writer.h"

// Returns the contents of the whole file in the version of `form`. Instead of version 2000 it uses 2004 if the drawing
// has colours or other properties that 2000 lacks. leftOut returns the number of entities that can't be stored.
// `meanwhile` runs on the calling thread while other threads write the objects.
std::string dwgFile(const OdDbDatabase& drawing, FileForm form, int& leftOut, const std::function<void()>& meanwhile);
