// File names for attribute extraction: the template that was used last, and default output files.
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
// The drawing's path with the extension of the format.
OdString usualExtractFile(ExtractForm form);
// Extracts the attributes of the references in any format. Returns false if the file can't be written.
bool extractAttributes(const OdDbObjectIdArray& references, ExtractForm form, const ExtractTemplate& fields,
                       ExtractedLayer layer, const OdString& path);
