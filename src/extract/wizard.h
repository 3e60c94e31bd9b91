// The wizard of DATAEXTRACTION: its pages and the data they share.
#pragma once
#include <optional>

#include "extract/extraction.h"
#include "extract/saved_choices.h"
#include "tables/table.h"
#include "windows/property_sheet.h"

// Headings and rows. Lines are generated on demand, as indices into the texts of the extraction; -1: empty.
struct ExtractedGrid {
  size_t lineCount = 0;
  std::function<std::vector<int>(size_t)> line;
  const std::vector<OdString>* texts = nullptr;

  size_t size() const { return lineCount; }
  bool isEmpty() const { return !lineCount || line(0).empty(); }
  std::vector<OdString> operator[](size_t i) const {
    std::vector<OdString> cells;
    for (int text : line(i)) cells.push_back(text < 0 ? OdString() : (*texts)[size_t(text)]);
    return cells;
  }
};

struct EattextSheetData {
  Extraction extraction;
  bool sourceIsCurrentSelection = false;

  struct ChosenProperty {
    PropertyName property;
    OdString displayName;
  };
  std::vector<ChosenProperty> chosen;

  ExtractedGrid dataGrid;
  OdString outputFilePath;                 // empty: none
  std::unique_ptr<OdDbTable> outputTable;  // not yet in the drawing; null: none
  bool titleIsNew = false;                 // changed by the user

  OdString dxeFilePath, templatePath;
  bool useTemplate = false, beginPageDone = false;
  bool fileIsNew = false;    // created by this run
  bool forDataLink = false;  // edits the extraction of an existing table, without the first page
  SavedChoices saved;
  bool isAlone = false;      // an update with the saved choices, without a dialog or output files
  bool keepsChoices = true;  // false: an update, or a file of another program
};

class ExtractionPage : public CPropertyPage {
 public:
  ExtractionPage(int templateNumber, EattextSheetData& data) : CPropertyPage(templateNumber), data_(data) {}

 protected:
  bool OnSetActive() override;
  bool OnKillActive() override;
  bool OnQueryCancel() override;

  // The choices of this page as saved in the .dxe file.
  virtual ChoiceLines choices() const { return {}; }
  virtual void showChoices(const ChoiceLines&) {}
  void showSavedChoices();
  void addControls(ChoiceLines& lines, std::initializer_list<int> buttons, std::initializer_list<int> texts = {}) const;
  void showControls(const ChoiceLines& lines) const;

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

// True: finished, and the output file is written.
bool runExtractionWizard(EattextSheetData& data, CWnd* parent = nullptr);
// Edits the extraction of a data link and updates its tables.
void editExtractionLink(OdDbObjectId link, CWnd* parent = nullptr);

void writeOutputFile(const EattextSheetData& data);
