// What a picture, a page, a link to data or a text says of its file, for those who look after paths.
#pragma once
#include "core/rxobject.h"
#include "core/text.h"

class FileDefinition {
 public:
  virtual OdString sourceFileName() const = 0;  // as the drawing keeps it
  virtual OdResult setSourceFileName(const OdString& path) = 0;
  virtual OdString part() const { return {}; }  // what it takes from the file: cells, a page
  virtual bool isLoaded() const { return true; }

 protected:
  ~FileDefinition() = default;
};
