// The shape files that the drawing uses: text styles without a name.
#pragma once
#include "core/array.h"
#include "core/text.h"

struct ShapeFileInDrawing {
  OdString file;
  OdArray<OdString> shapes;
  bool isFromReference;
};
OdArray<ShapeFileInDrawing> shapeFilesOfDrawing();  // read anew
bool chooseShapeFile(OdString& path);               // in a dialog that begins with this name
bool loadShapeFile(const OdString& path);           // harmless when it is loaded; false: no shapes in it
