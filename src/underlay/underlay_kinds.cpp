#include "underlay/underlay_kinds.h"

#include "images/underlay_reference.h"

const UnderlayKind& pdfUnderlays() {
  static const UnderlayKind kind{L"PDF", L"PDFUNDERLAY", OdDbPdfReference::desc()};
  return kind;
}
const UnderlayKind& dwfUnderlays() {
  static const UnderlayKind kind{L"DWF", L"DWFUNDERLAY", OdDbDwfReference::desc()};
  return kind;
}
const UnderlayKind& dgnUnderlays() {
  static const UnderlayKind kind{L"DGN", L"DGNUNDERLAY", OdDbDgnReference::desc()};
  return kind;
}
