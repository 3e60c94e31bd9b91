#include "attribute/extract_files.h"

#include "core/variables.h"

OdString usualExtractFile(ExtractForm form) {
  OdString name, folder;
  lmutads::getVar(L"DWGNAME", name), lmutads::getVar(L"DWGPREFIX", folder);
  return withExtension(joinPath(folder, name), extensionOf(form));
}

bool extractAttributes(const OdDbObjectIdArray& references, ExtractForm form, const ExtractTemplate& fields,
                       ExtractedLayer layer, const OdString& path) {
  return form == ExtractForm::kExchange
             ? writeExtractObjects(references, path)
             : writeExtractRecords(references, fields, form == ExtractForm::kCommaDelimited, layer, path);
}
