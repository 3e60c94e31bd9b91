// Data links as dialogs and commands handle them: which cells of which workbook. They are read from the drawing,
// changed and written back as a whole.
//
//   std::vector<DataLinkRecord> links = loadDataLinkRecords();
//   if (DataLinkRecord* parts = findDataLinkRecordByName(links, L"Parts"); parts && refreshDataLinkRecord(*parts)) …
#pragma once
#include <vector>

#include "core/allowed_files.h"
#include "database/id.h"
#include "packages/workbook.h"

class OdDbDataLink;

struct DataLinkSheet {
  int number = 0;  // its place in the workbook, from 1
  OdString name;
  CellArea used;
  int rowCount() const { return used.rows(); }
  int columnCount() const { return used.columns(); }
};
int findSheetIndex(const std::vector<DataLinkSheet>& sheets, std::wstring_view name);  // -1: none

struct DataLinkRecord {
  enum LinkType { kEntireSheet = 0, kNamedRange = 1, kRange = 2 };
  enum PathType { kRelativePath = 0, kFullPath = 1, kNoPath = 2 };

  OdString name;                      // one of its kind, without regard to case
  OdString sourcePath;                // as the path type says
  std::vector<DataLinkSheet> sheets;  // by name, as last read from the workbook
  OdString sheetName;
  int linkType = kEntireSheet;
  CellArea range;  // -1: not given; of an entire sheet counted from its first cell in use
  OdString rangeText;
  OdString adapterId;
  int pathType = kFullPath;
  OdDbObjectId objectId;  // null until it is saved
  bool deleted = false;   // erased at the next save

  DataLinkRecord() { clearRange(); }
  void clearRange() { range = {-1, -1, -1, -1}; }
  const DataLinkSheet* sheet() const;
  bool isFilled() const;  // enough to look for the workbook
  bool isValid() const;   // the workbook was found, with its sheet and range
  bool isOfExtraction() const;
  void setRangeToSheet();
  bool setRangeText(const OdString& text);  // what it leaves out comes from the sheet; false when it is no range
  OdString connectionString() const;
};

bool isNameOf(const DataLinkRecord& record, std::wstring_view name);  // of one that isn't deleted
DataLinkRecord* findDataLinkRecordByName(std::vector<DataLinkRecord>& records, std::wstring_view name);
DataLinkRecord* findDataLinkRecordById(std::vector<DataLinkRecord>& records, OdDbObjectId id);
bool addDataLinkRecord(std::vector<DataLinkRecord>& records, const DataLinkRecord& record);      // false: taken or not
bool replaceDataLinkRecord(std::vector<DataLinkRecord>& records, const DataLinkRecord& record);  // valid

// ---- Ranges: "A1:D10", "A:D", "1:5" ----
bool parseCellRangeText(const OdString& text, CellArea& range);  // what isn't given is -1
OdString buildDataLinkRangeText(const DataLinkRecord& record);   // without rows when it has all of them

// ---- In the drawing ----
std::vector<DataLinkRecord> loadDataLinkRecords(bool withExtractions = false, const OdDbDatabase* drawing = nullptr);
OdDbObjectIdArray saveDataLinkRecords(std::vector<DataLinkRecord> records);  // those that lead elsewhere now
void takeDataLinksOf(const OdString& drawingFile);  // those with names that this drawing doesn't have
bool readDataLinkRecord(const OdDbDataLink& link, DataLinkRecord& record, bool withExtractions = false);
void writeDataLinkRecord(const DataLinkRecord& record, OdDbDataLink& link, bool stampTime);
bool parseDataLinkConnectionString(const OdString& connection, DataLinkRecord& record);
OdDbObjectId createDataExtractionLink(const OdString& file);  // null when there is no such file
bool isDataExtractionLink(OdDbObjectId link);

// ---- The workbook ----
// Where the file is now: as it is stored, beside the drawing, among the user's documents.
OdString resolveDataLinkFilePath(const DataLinkRecord& record);
NamedFile workbookOf(const DataLinkRecord& record);
void askForWorkbooks();  // before a command reads those of the drawing: core/allowed_files.h
std::vector<DataLinkSheet> loadSheetList(const NamedFile& workbook);  // empty when it can't be read
bool refreshDataLinkRecord(DataLinkRecord& record);  // its sheets and range; false when it isn't filled
void verifyDataLinkSheet(DataLinkRecord& record);    // takes another sheet, and says so, when its own is gone
std::shared_ptr<Workbook> readWorkbook(const NamedFile& named);  // kept until the file changes; null when it can't be

OdString currentDrawingFileName();
bool isDrawingTitled();
