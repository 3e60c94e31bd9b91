#include "underlay/underlay_kinds.h"

#include "images/underlay_definition.h"
#include "images/underlay_reference.h"

const UnderlayKind& pdfUnderlays() {
  static const UnderlayKind kind{
      L"PDF", L"PDFUNDERLAY", OdDbPdfReference::desc(), OdDbPdfDefinition::desc(), pdfDefinitionsKey, pdfReader};
  return kind;
}
const UnderlayKind& dwfUnderlays() {
  static const UnderlayKind kind{
      L"DWF", L"DWFUNDERLAY", OdDbDwfReference::desc(), OdDbDwfDefinition::desc(), dwfDefinitionsKey, plotReader};
  return kind;
}
const UnderlayKind& dgnUnderlays() {
  static const UnderlayKind kind{
      L"DGN", L"DGNUNDERLAY", OdDbDgnReference::desc(), OdDbDgnDefinition::desc(), dgnDefinitionsKey, designReader};
  return kind;
}
