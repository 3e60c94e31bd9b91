#pragma once
#include <set>

#include "core/text.h"

class OdDbDatabase;

// What a drawing shows without the files that belong to it: signs in linetypes, pictures and pages, texts, and fonts.
struct MissingParts {
  std::set<OdString> shapes, pictures, texts;
  std::set<OdString, LessNoCase> fonts;
};
MissingParts missingPartsOf(const OdDbDatabase& drawing);
void tellMissingParts(const OdDbDatabase& drawing, const MissingParts& before = {});  // all others
