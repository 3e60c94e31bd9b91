// Converts a list of drawings and reports the results.
#pragma once
#include "convert/setup.h"
#include "transmit/package.h"
#include "transmit/report.h"

class CWnd;

struct ConversionResult {
  bool isWhole = true;  // no package has failed
  int converted = 0;
  std::vector<const PackageFile*> readOnly, notSaved, missing;
  std::vector<std::pair<const PackageFile*, OdString>> lossy;    // not converted, and what they would have lost
  std::vector<std::pair<const PackageFile*, OdString>> simpler;  // converted, and how their contents were simplified
  OdString output;                                               // folder or package; empty for a conversion in place
  bool isRenamed = false;                                        // a number was added to the name
  bool isReplaced = false;                                       // a file of that name existed
  std::vector<ReportLine> report;
  bool hasFaults() const { return !readOnly.empty() || !notSaved.empty() || !missing.empty() || !lossy.empty(); }
};

struct ConversionRequest {
  const PackageFiles& files;
  const ConversionSetup& setup;
  OdString output{}, password{};
  bool isRenamed = false;
};
// Shows a progress dialog. The result for each file is stored in its status.
PackageResult convertDrawings(CWnd* parent, const ConversionRequest& request, ConversionResult& result);
std::vector<ReportLine> conversionReport(const PackageFiles& files, const ConversionSetup& setup,
                                         const ConversionResult& result);
OdString conversionReportName();
