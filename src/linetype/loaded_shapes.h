// The shape files that a drawing uses, which are stored as unnamed text styles.
#pragma once
#include "core/array.h"
#include "core/text.h"

struct ShapeFileInDrawing {
  OdString file;  // the source while there is no compiled file
  OdArray<OdString> shapes;
  bool isFromReference;
};
OdArray<ShapeFileInDrawing> shapeFilesOfDrawing();  // not cached
bool chooseShapeFile(OdString& path);               // opens a file dialog with this initial name
bool loadShapeFile(const OdString& path);           // also if loaded already; false if the file contains no shapes
