#include "attribute/extract_files.h"

#include "core/variables.h"
#include "editor/document.h"
#include "services/folders.h"
#include "tables/text_fields.h"

OdString usualExtractFile(ExtractForm form) {
  const OdString name = textVariable(L"DWGNAME");
  return withExtension(folderForNewFiles() + name, extensionOf(form));
}

bool extractAttributes(const OdDbObjectIdArray& references, ExtractForm form, const ExtractTemplate& fields,
                       ExtractedLayer layer, const OdString& path) {
  updateTextFields(*curDatabase(), FieldMoment(kAnyMoment));
  return form == ExtractForm::kExchange
             ? writeExtractObjects(references, path)
             : writeExtractRecords(references, fields, form == ExtractForm::kCommaDelimited, layer, path);
}
