// What a definition of a picture or a page says of its file, for those who look after paths.
#pragma once
#include "core/rxobject.h"
#include "core/text.h"

class FileDefinition {
 public:
  virtual const OdString& sourceFileName() const = 0;  // as the drawing keeps it
  virtual OdResult setSourceFileName(const OdString& path) = 0;

 protected:
  ~FileDefinition() = default;
};
