// Tables brought up to date with their workbooks, and workbooks with their tables.
#pragma once
#include <set>

#include "core/translation.h"
#include "datalink/link_record.h"
#include "datalink/linked_ranges.h"

// Every linked range counts once, however often it is reached.
class DataLinkUpdate {
 public:
  DataLinkUpdate() = default;
  ~DataLinkUpdate();  // names the workbooks that something came from
  DataLinkUpdate(const DataLinkUpdate&) = delete;
  void updateTable(OdDbObjectId table, OdDbObjectId onlyLink = {});  // null: all of its links
  void updateDataLink(OdDbObjectId link);                            // in all tables that show it
  void updateAll();
  void updateExtractions();  // of the tables that were reached
  void report() const;
  struct Links {
    int all, failed;
  };
  Links links() const;

 private:
  using Range = std::tuple<OdDbObjectId, OdDbObjectId, int, int>;  // table, link, first cell
  std::vector<DataLinkRecord> records_ = loadDataLinkRecords(true);
  std::set<Range> found_, updated_, extracted_;
  struct Source {
    OdString named;            // as what the workbook was linked
    std::set<OdString> parts;  // its sheets, or ranges of them: some may be for nobody else
  };
  std::map<OdString, Source> sources_;      // by the workbooks themselves
  std::map<OdString, int> unknownResults_;  // by the names of workbooks
  std::vector<OdString> otherFirstRows_;
};

// For all tables that show the link. Set by those who extract.
extern bool (*extractAgain)(OdDbObjectId link);

// The files that tables were filled from, other than the drawing itself: they may go on to somebody else with it.
constexpr Text updatedFrom{0, L"\nUpdated from: %s"};

// The texts of linked cells into the cells that they came from; says how it went.
void writeTableDataLinks(const OdDbObjectIdArray& tables);
