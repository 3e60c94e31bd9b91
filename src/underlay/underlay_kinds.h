// Properties of the three underlay types, for commands and selection filters.
#pragma once
#include "graphics/page_file.h"

class OdRxClass;

struct UnderlayKind {
  const wchar_t* name;      // "PDF"
  const wchar_t* typeName;  // DXF name of the references
  OdRxClass *reference, *definition;
  const wchar_t* definitions;                                         // name of the dictionary
  const char* reader;                                                 // name of the helper program
  std::shared_ptr<const PageFile> open(const OdString& path) const {  // returns null if the file can't be read
    return openPages(reader, path);
  }
};
const UnderlayKind& pdfUnderlays();
const UnderlayKind& dwfUnderlays();
const UnderlayKind& dgnUnderlays();
