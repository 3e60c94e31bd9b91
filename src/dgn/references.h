// Files that an imported design refers to: converts them, too, or attaches them as underlays.
#pragma once
#include <map>

#include "database/id.h"
#include "dgn/convert.h"

class ReferencedDesigns {
 public:
  // In a new drawing, converted files become external references, saved in the folder of the imported file; otherwise
  // blocks.
  ReferencedDesigns(const DgnImportOptions& options, const MappingSetup* mapping, OdString folder)
      : options_(options), mapping_(mapping), folder_(std::move(folder)) {}
  // Adds what the design refers to to its drawing. Returns the number of files that are missing or can't be read.
  int addTo(OdDbDatabase& drawing, const DesignFile& design, const OdString& path);

 private:
  double resolution(const DesignFile& design, bool masterUnits) const;  // of a drawing unit
  OdDbObjectId blockOf(OdDbDatabase& drawing, const DesignFile& design, const OdString& path);
  OdString savedDrawingOf(const DesignFile& design, const OdString& path);
  std::unique_ptr<OdDbDatabase> converted(const DesignFile& design, const OdString& path);

  const DgnImportOptions& options_;
  const MappingSetup* const mapping_;
  const OdString folder_;
  std::vector<OdString> open_;  // files being converted: a file may refer to itself
  std::map<OdString, OdString> saved_;
  std::map<std::pair<OdDbDatabase*, OdString>, OdDbObjectId> blocks_;
  int missing_ = 0;
};
