// Linetype definitions in text files:
//
//   *CENTER,Center ____ _ ____ _ ____
//   A,1.25,-.25,.25,-.25
//   *GAS,Gas line ----GAS----GAS----
//   A,.5,-.2,["GAS",Standard,S=.1,U=0.0,X=-0.1,Y=-.05],-.25
#pragma once
#include <memory>

#include "database/styles/linetype_record.h"

struct LinetypeDefinition {
  OdString name, description, pattern;  // the pattern as it stands in the file
};
// In the order of the file; false when it can't be read.
bool readLinetypeFile(const OdString& path, std::vector<LinetypeDefinition>& definitions);

// A record for this drawing; text styles and shape files that the pattern names are added to it when missing.
// Null when the pattern makes no sense.
std::unique_ptr<OdDbLinetypeTableRecord> makeLinetype(const LinetypeDefinition& definition, OdDbDatabase& drawing);
