// Questions and lists around a package.
#pragma once
#include "transmit/package.h"
#include "transmit/report.h"

class CWnd;

// False when the user gave up. An empty password: he wants none.
bool askPackagePassword(CWnd* parent, bool isSelfExtracting, OdString& password);
// Asks about files from elsewhere, and unticks them when they are to be left out. False when the user gave up.
bool askAboutOthers(const PackageFiles& files, const TransmittalSetup& setup);
ReplaceAnswer askToReplace(CWnd* parent, const OdString& existing, const OdString& source);
struct ReportWindow {
  OdString title, heading, fileName;  // the name that is proposed for its file
};
void showReport(CWnd* parent, const std::vector<ReportLine>& lines, const ReportWindow& window);

enum class FileListKind { kNotFound, kListedAlready, kUnreadable };
void showFileList(const std::vector<OdString>& files, FileListKind kind);
