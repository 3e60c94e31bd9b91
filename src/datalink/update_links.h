// Updates tables from their workbooks, and writes changed cells back.
#pragma once
#include <set>

#include "datalink/link_record.h"
#include "datalink/linked_ranges.h"

// Each linked range is counted once, however often it is updated.
class DataLinkUpdate {
 public:
  void updateTable(OdDbObjectId table, OdDbObjectId onlyLink = {});  // null: all links
  void updateDataLink(OdDbObjectId link);                            // in all tables
  void updateAll();
  void updateExtractions();  // of the tables that updateTable has seen
  void report() const;
  struct Links {
    int all, failed;
  };
  Links links() const;

 private:
  using Range = std::tuple<OdDbObjectId, OdDbObjectId, int, int>;  // table, link, first cell
  std::vector<DataLinkRecord> records_ = loadDataLinkRecords(true);
  std::set<Range> found_, updated_, extracted_;
  std::set<OdString> unreadable_;     // workbooks
  std::set<OdString> missingSheets_;  // links and sheets
};

// Runs an extraction again and fills all of its tables. Set by the data extraction wizard.
extern bool (*extractAgain)(OdDbObjectId link);

// Writes changed cells into their workbooks and reports the counts.
void writeTableDataLinks(const OdDbObjectIdArray& tables);
