// Creates the report that is included in a package: its contents, missing files, and where the files have to be
// installed.
#pragma once
#include "transmit/files.h"

struct ReportLine {
  OdString text;
  bool isBold = false, isFault = false;
};

struct ReportSubject {
  OdString drawing;  // full path
  OdString notes;
  OdString package;         // the file to be written; empty for a folder
  bool isReplaced = false;  // one of that name exists
  bool isRenamed = false;   // a number was added to the name
  bool hasSetup = true;     // without a setup the report says less about fonts
};
std::vector<ReportLine> transmittalReport(const PackageFiles& files, const TransmittalSetup& setup,
                                          const ReportSubject& subject);
OdString reportTime();                                     // current date and time
void addNotes(std::vector<ReportLine>& lines, int kinds);  // explains where files of these kinds have to be installed
std::string reportText(const std::vector<ReportLine>& lines);
inline constexpr Text transmittalTitle{26300, L"Transmittal report:\n\r\n\r"},
    conversionTitle{53047, L"Conversion report:\n\r"};
// File name of the report for a package created now.
OdString reportFileName(const OdString& drawing);
