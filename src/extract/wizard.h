// The wizard of DATAEXTRACTION: what its pages hand on to each other, and the pages.
#pragma once
#include "extract/extraction.h"
#include "tables/table.h"
#include "windows/property_sheet.h"

struct EattextSheetData {
  Extraction extraction;
  bool sourceIsCurrentSelection = false;

  struct ChosenProperty {
    PropertyName property;
    OdString displayName;
  };
  std::vector<ChosenProperty> chosen;

  std::vector<std::vector<OdString>> dataGrid;  // the headings, then the rows
  OdString outputFilePath;                      // empty: none
  std::unique_ptr<OdDbTable> outputTable;       // free; null: none

  OdString dxeFilePath, templatePath;
  bool useTemplate = false, beginPageDone = false;
  bool fileIsNew = false;    // made by this run
  bool forDataLink = false;  // for a table that is there; it has no first page then
};

class ExtractionPage : public CPropertyPage {
 public:
  ExtractionPage(int templateNumber, EattextSheetData& data) : CPropertyPage(templateNumber), data_(data) {}

 protected:
  bool OnSetActive() override;
  bool OnQueryCancel() override;
  void allow(int buttons) const { sheet()->SetWizardButtons(buttons); }

  EattextSheetData& data_;
};

using ExtractionPages = std::vector<std::unique_ptr<ExtractionPage>>;
enum ExtractionPageNumber {
  kBeginPage = 14462,
  kSourcePage = 14461,
  kObjectsPage = 692,
  kPropertiesPage = 690,
  kRefinePage = 697,
  kOutputPage = 140,
  kTablePage = 139,
  kFinishPage = 138
};
std::unique_ptr<ExtractionPage> makeBeginPage(EattextSheetData& data);
std::unique_ptr<ExtractionPage> makeSourcePage(EattextSheetData& data);
std::unique_ptr<ExtractionPage> makeObjectsPage(EattextSheetData& data);
std::unique_ptr<ExtractionPage> makePropertiesPage(EattextSheetData& data);
std::unique_ptr<ExtractionPage> makeRefinePage(EattextSheetData& data);
std::unique_ptr<ExtractionPage> makeOutputPage(EattextSheetData& data);
std::unique_ptr<ExtractionPage> makeTablePage(EattextSheetData& data);
std::unique_ptr<ExtractionPage> makeFinishPage(EattextSheetData& data);

// Whether the user went to its end.
bool runExtractionWizard(EattextSheetData& data, CWnd* parent = nullptr);
// Extracts anew for the tables that show this link. False: its file is gone, or the user gave up.
bool editExtractionLink(OdDbObjectId link, CWnd* parent = nullptr);

void writeOutputFile(const EattextSheetData& data);
