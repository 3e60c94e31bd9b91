// Questions and lists around a package.
#pragma once
#include "transmit/package.h"
#include "transmit/report.h"

class CWnd;

// False when the user gave up. An empty password: he wants none.
bool askPackagePassword(CWnd* parent, bool isSelfExtracting, OdString& password);
ReplaceAnswer askToReplace(CWnd* parent, const OdString& existing, const OdString& source);
struct ReportWindow {
  OdString title, heading, fileName;  // the name that is proposed for its file
};
void showReport(CWnd* parent, const std::vector<ReportLine>& lines, const ReportWindow& window);

enum class FileListKind { kNotFound, kListedAlready, kUnreadable };
void showFileList(const std::vector<OdString>& files, FileListKind kind);
