// The three kinds of underlays, as commands name them and filters find them.
#pragma once
#include "graphics/page_file.h"

class OdRxClass;

struct UnderlayKind {
  const wchar_t* name;      // "PDF"
  const wchar_t* typeName;  // of its objects in files
  OdRxClass *reference, *definition;
  const wchar_t* definitions;                                        // their dictionary
  std::shared_ptr<const PageFile> open(const OdString& path) const;  // null when the file can't be read
};
const UnderlayKind& pdfUnderlays();
const UnderlayKind& dwfUnderlays();
const UnderlayKind& dgnUnderlays();
