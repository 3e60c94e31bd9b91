// Editable copies of the data links of a drawing: which cells of which workbook. Loaded, changed and saved as a whole.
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
  int number = 0;  // position in the workbook, from 1
  OdString name;
  CellArea used;
  int rowCount() const { return used.rows(); }
  int columnCount() const { return used.columns(); }
};
int findSheetIndex(const std::vector<DataLinkSheet>& sheets, std::wstring_view name);  // -1: none

struct DataLinkRecord {
  enum LinkType { kEntireSheet = 0, kNamedRange = 1, kRange = 2 };
  enum PathType { kRelativePath = 0, kFullPath = 1, kNoPath = 2 };

  OdString name;                      // unique, ignoring case
  OdString sourcePath;                // see pathType
  std::vector<DataLinkSheet> sheets;  // by name, as last read from the workbook
  OdString sheetName;
  int linkType = kEntireSheet;
  CellArea range;  // -1: not given; for an entire sheet relative to its used area
  OdString rangeText;
  OdString adapterId;
  int pathType = kFullPath;
  OdDbObjectId objectId;  // null until saved
  bool deleted = false;   // erased at the next save

  DataLinkRecord() { clearRange(); }
  void clearRange() { range = {-1, -1, -1, -1}; }
  const DataLinkSheet* sheet() const;
  bool isFilled() const;  // has all that is needed to find the workbook
  bool isValid() const;   // workbook, sheet and range were found
  bool isOfExtraction() const;
  void setRangeToSheet();
  bool setRangeText(const OdString& text);  // missing rows or columns come from the sheet; false: not a range
  OdString connectionString() const;
};

bool isNameOf(const DataLinkRecord& record, std::wstring_view name);  // false for deleted records
DataLinkRecord* findDataLinkRecordByName(std::vector<DataLinkRecord>& records, std::wstring_view name);
DataLinkRecord* findDataLinkRecordById(std::vector<DataLinkRecord>& records, OdDbObjectId id);
// Both refuse invalid records. addDataLinkRecord() fails if the name is taken, replaceDataLinkRecord() if it isn't.
bool addDataLinkRecord(std::vector<DataLinkRecord>& records, const DataLinkRecord& record);
bool replaceDataLinkRecord(std::vector<DataLinkRecord>& records, const DataLinkRecord& record);

// ---- Ranges: "A1:D10", "A:D", "1:5" ----
bool parseCellRangeText(const OdString& text, CellArea& range);  // -1 for missing parts
OdString buildDataLinkRangeText(const DataLinkRecord& record);   // without rows if it covers all

// ---- In the drawing ----
std::vector<DataLinkRecord> loadDataLinkRecords(bool withExtractions = false, const OdDbDatabase* drawing = nullptr);
OdDbObjectIdArray saveDataLinkRecords(std::vector<DataLinkRecord> records);  // returns links whose source changed
void importDataLinksOf(const OdString& drawingFile);                         // adds links with new names
bool readDataLinkRecord(const OdDbDataLink& link, DataLinkRecord& record, bool withExtractions = false);
void writeDataLinkRecord(const DataLinkRecord& record, OdDbDataLink& link, bool stampTime);
bool parseDataLinkConnectionString(const OdString& connection, DataLinkRecord& record);
OdDbObjectId createDataExtractionLink(const OdString& file);  // null when there is no such file
bool isDataExtractionLink(OdDbObjectId link);

// ---- The workbook ----
// Looks at the stored path, then beside the drawing, then in the user's documents.
OdString resolveDataLinkFilePath(const DataLinkRecord& record);
NamedFile workbookOf(const DataLinkRecord& record);
void askForWorkbooks();  // before a command reads those of the drawing: core/allowed_files.h
std::vector<DataLinkSheet> loadSheetList(const NamedFile& workbook);  // empty if unreadable
bool refreshDataLinkRecord(DataLinkRecord& record);                   // rereads sheets and range; false: not filled
void verifyDataLinkSheet(DataLinkRecord& record);  // selects another sheet, with a message, if its own is gone
std::shared_ptr<Workbook> readWorkbook(const NamedFile& named);  // cached until the file changes; null: unreadable

OdString currentDrawingFileName();
bool isDrawingTitled();
