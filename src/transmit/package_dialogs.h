// Dialogs for packages: password, replacing files, the report and lists of files.
#pragma once
#include "transmit/package.h"
#include "transmit/report.h"

class CWnd;

// Returns false if the user cancelled. An empty password means none.
bool askPackagePassword(CWnd* parent, bool isSelfExtracting, OdString& password);
ReplaceAnswer askToReplace(CWnd* parent, const OdString& existing, const OdString& source);
struct ReportWindow {
  OdString title, heading, fileName;  // fileName: default name for saving the report
};
void showReport(CWnd* parent, const std::vector<ReportLine>& lines, const ReportWindow& window);

enum class FileListKind { kNotFound, kListedAlready, kUnreadable };
void showFileList(const std::vector<OdString>& files, FileListKind kind);
