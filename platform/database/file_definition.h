// Common interface of objects that refer to an external file: images, underlays, data links and remote texts. Used by
// code that lists or changes paths.
#pragma once
#include "core/rxobject.h"
#include "core/text.h"

class FileDefinition {
 public:
  virtual OdString sourceFileName() const = 0;  // as stored in the drawing
  virtual OdResult setSourceFileName(const OdString& path) = 0;
  virtual OdString part() const { return {}; }  // the used part of the file, such as a cell range or a page
  virtual bool isLoaded() const { return true; }

 protected:
  ~FileDefinition() = default;
};
