// The three kinds of underlays, as commands name them and filters find them.
#pragma once
#include "core/text.h"

class OdRxClass;

struct UnderlayKind {
  const wchar_t* name;      // "PDF"
  const wchar_t* typeName;  // of its objects in files
  OdRxClass* reference;
};
const UnderlayKind& pdfUnderlays();
const UnderlayKind& dwfUnderlays();
const UnderlayKind& dgnUnderlays();
