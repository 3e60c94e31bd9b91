// A design file becomes a drawing.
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
  bool masterUnits = true;  // one of them becomes one drawing unit; else a sub unit does
  bool explodeTextNodes = false;
  OdString modelName, mappingSetupName;
};

struct DgnLeftOut {
  int elements = 0;       // of kinds that drawings don't have
  int references = 0;     // to other files
  bool isCutOff = false;  // all that comes behind the damage
};

// Null when the file can't be read, or Esc ended it. Without a setup levels, colours … get their usual equivalents.
std::unique_ptr<OdDbDatabase> drawingFromDgn(const DesignFile& file, const DgnImportOptions& options,
                                             const MappingSetup* mapping, DgnLeftOut& leftOut);
std::unique_ptr<OdDbDatabase> drawingFromDgn(const OdString& path, const DgnImportOptions& options,
                                             const MappingSetup* mapping, DgnLeftOut& leftOut);
