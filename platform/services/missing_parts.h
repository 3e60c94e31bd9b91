#pragma once
#include <set>

#include "core/text.h"

class OdDbDatabase;

// Parts of a drawing that can't be shown since their files are missing: linetype shapes, images and underlays, texts,
// and fonts.
struct MissingParts {
  std::set<OdString> shapes, pictures, texts;
  std::set<OdString, LessNoCase> fonts;
};
MissingParts missingPartsOf(const OdDbDatabase& drawing);
void printMissingParts(const MissingParts& parts);
void printMissingParts(const OdDbDatabase& drawing, const MissingParts& before);  // those that weren't missing before
