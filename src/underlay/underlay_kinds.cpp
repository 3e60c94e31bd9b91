#include "underlay/underlay_kinds.h"

#include "graphics/pdf_file.h"
#include "images/underlay_definition.h"
#include "images/underlay_reference.h"

std::shared_ptr<const PageFile> UnderlayKind::open(const OdString& path) const {
  if (definition == OdDbPdfDefinition::desc()) return openPdf(path);
  return definition == OdDbDgnDefinition::desc() && openDesignFile ? openDesignFile(path) : nullptr;
}

const UnderlayKind& pdfUnderlays() {
  static const UnderlayKind kind{L"PDF", L"PDFUNDERLAY", OdDbPdfReference::desc(), OdDbPdfDefinition::desc(),
                                 pdfDefinitionsKey};
  return kind;
}
const UnderlayKind& dwfUnderlays() {
  static const UnderlayKind kind{L"DWF", L"DWFUNDERLAY", OdDbDwfReference::desc(), OdDbDwfDefinition::desc(),
                                 dwfDefinitionsKey};
  return kind;
}
const UnderlayKind& dgnUnderlays() {
  static const UnderlayKind kind{L"DGN", L"DGNUNDERLAY", OdDbDgnReference::desc(), OdDbDgnDefinition::desc(),
                                 dgnDefinitionsKey};
  return kind;
}
