// Writes .dwg files.
#pragma once
#include "database/files/drawing_writer.h"

// Returns the contents of the whole file. leftOut returns the number of entities that the version can't store.
std::string dwgFile(const OdDbDatabase& drawing, const FileForm& form, int& leftOut);
