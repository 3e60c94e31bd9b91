// Converts a design file to a drawing.
#pragma once
#include <memory>

#include "dgn/design_file.h"

class OdDbDatabase;
struct MappingSetup;

struct DgnImportOptions {
  enum Type { kNewDrawing, kMergeBound, kMergeInserted };
  enum References { kIgnore, kKeepOwn, kAskToOverwrite, kOverwrite, kAsUnderlays };
  int importType = kNewDrawing;
  int referenceMode = kAskToOverwrite;
  bool masterUnits = true;  // whether one drawing unit corresponds to a master unit or to a sub-unit
  bool explodeTextNodes = false;
  OdString modelName, mappingSetupName;
};

struct DgnLeftOut {
  int elements = 0;       // of types that drawings don't support
  int references = 0;     // references to other files
  bool isCutOff = false;  // the file is damaged; elements after the damage are missing
};

// Returns null if the file can't be read or the user pressed Esc. Without a mapping, levels, colours and so on are
// converted to defaults.
std::unique_ptr<OdDbDatabase> drawingFromDgn(const DesignFile& file, const DgnImportOptions& options,
                                             const MappingSetup* mapping, DgnLeftOut& leftOut);
std::unique_ptr<OdDbDatabase> drawingFromDgn(const OdString& path, const DgnImportOptions& options,
                                             const MappingSetup* mapping, DgnLeftOut& leftOut);
