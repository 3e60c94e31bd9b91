// Converts the listed drawings, and tells how it went.
#pragma once
#include "convert/setup.h"
#include "transmit/package.h"
#include "transmit/report.h"

class CWnd;

struct ConversionResult {
  bool isWhole = true;  // no package failed
  int converted = 0;
  std::vector<const PackageFile*> readOnly, notSaved, missing;
  std::vector<std::pair<const PackageFile*, OdString>> lossy;    // left as they were, and what they would have lost
  std::vector<std::pair<const PackageFile*, OdString>> simpler;  // converted, and what became of them
  OdString output;                                               // the folder or the package; empty in place
  bool isRenamed = false;                                        // it got a number
  bool isReplaced = false;                                       // there was another of its name
  std::vector<ReportLine> report;
  bool hasFaults() const { return !readOnly.empty() || !notSaved.empty() || !missing.empty() || !lossy.empty(); }
};

struct ConversionRequest {
  const PackageFiles& files;
  const ConversionSetup& setup;
  OdString output{}, password{};
  bool isRenamed = false;
};
// With a window that shows how far it is. The files' statuses tell how each of them fared.
PackageResult convertDrawings(CWnd* parent, const ConversionRequest& request, ConversionResult& result);
std::vector<ReportLine> conversionReport(const PackageFiles& files, const ConversionSetup& setup,
                                         const ConversionResult& result);
OdString conversionReportName();
