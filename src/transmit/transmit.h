// Functions shared by ETRANSMIT and -ETRANSMIT.
#pragma once
#include "transmit/package.h"
#include "transmit/report.h"

OdString currentDrawingPath();
// Makes sure that the drawing has an up-to-date file to include. `ask` gets the reason and returns whether to save.
// With kGoOn, the existing file is used if that is possible.
enum class SaveAnswer { kSave, kGoOn, kCancel };
enum class SaveReason { kNoFile, kChanged };
bool makeSureDrawingIsSaved(const std::function<SaveAnswer(SaveReason)>& ask);

// Preview of the report with the current setup.
// `source` is the drawing or sheet set that the package is named after.
std::vector<ReportLine> expectedReport(const PackageFiles& files, const OdString& notes, const OdString& source);
// `request` must not be moved or destroyed before the package is complete.
void addReport(PackageRequest& request, const OdString& notes, bool isRenamed, bool hasSetup = true);
