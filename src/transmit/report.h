// The text that comes with a package: what it holds, what it lacks, and where the files belong.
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
  bool isRenamed = false;   // it got a number
  bool hasSetup = true;     // else less is said of fonts
};
std::vector<ReportLine> transmittalReport(const PackageFiles& files, const TransmittalSetup& setup,
                                          const ReportSubject& subject);
OdString reportTime();                                     // now
void addNotes(std::vector<ReportLine>& lines, int kinds);  // where files of these kinds belong
std::string reportText(const std::vector<ReportLine>& lines);
inline constexpr Text transmittalTitle{26300, L"Transmittal report:\n\r\n\r"},
    conversionTitle{53047, L"Conversion report:\n\r"};
// Of a package that is being made.
OdString reportFileName(const OdString& drawing);
