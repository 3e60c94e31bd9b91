// The files of attribute extraction: the template that was used last, and names that fit the form.
#pragma once
#include "attribute/extraction.h"
#include "core/path.h"
#include "core/profile.h"

struct LastExtractTemplate {
  static ProfileKey key() { return fixedProfile() / L"Editor Configuration"; }
  static OdString get() { return key().text(L"SDF_AttributeExtractTemplateFile"); }
  static void set(const OdString& path) { key().setText(L"SDF_AttributeExtractTemplateFile", path); }
};

inline const wchar_t* extensionOf(ExtractForm form) { return form == ExtractForm::kExchange ? L".dxx" : L".txt"; }
// Called like the drawing.
OdString usualExtractFile(ExtractForm form);
// The whole extraction. False: the file can't be written.
bool extractAttributes(const OdDbObjectIdArray& references, ExtractForm form, const ExtractTemplate& fields,
                       ExtractedLayer layer, const OdString& path);
