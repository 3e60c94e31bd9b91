// What ETRANSMIT and -ETRANSMIT share.
#pragma once
#include "transmit/package.h"
#include "transmit/report.h"

OdString currentDrawingPath();
// Packages hold files: the drawing must have one that is up to date. `ask` answers whether to save, by the text that
// says why; kNo goes on with the file as it is where that is possible.
enum class SaveAnswer { kSave, kGoOn, kCancel };
enum class SaveReason { kNoFile, kChanged };
bool makeSureDrawingIsSaved(const std::function<SaveAnswer(SaveReason)>& ask);

// As it would be for a package that is made now with the current setup.
std::vector<ReportLine> expectedReport(const PackageFiles& files, const OdString& notes);
// The request must stay where it is until the package is made.
void giveReport(PackageRequest& request, const OdString& notes, bool isRenamed, bool hasSetup = true);
