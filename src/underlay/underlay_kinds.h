// The three kinds of underlays, as commands name them and filters find them.
#pragma once
#include "graphics/page_file.h"

class OdRxClass;

struct UnderlayKind {
  const wchar_t* name;      // "PDF"
  const wchar_t* typeName;  // of its objects in files
  OdRxClass *reference, *definition;
  const wchar_t* definitions;                                         // their dictionary
  const char* reader;                                                 // of their files; null: nothing reads them
  std::shared_ptr<const PageFile> open(const OdString& path) const {  // null when the file can't be read
    return reader ? openPages(reader, path) : nullptr;
  }
};
const UnderlayKind& pdfUnderlays();
const UnderlayKind& dwfUnderlays();
const UnderlayKind& dgnUnderlays();
