// The wizard of DATAEXTRACTION: what its pages hand on to each other, and the pages.
#pragma once
#include <optional>

#include "extract/extraction.h"
#include "extract/saved_choices.h"
#include "tables/table.h"
#include "windows/property_sheet.h"

// The headings, then the rows. There may be very many, mostly with the same texts: each line is made when it is wanted,
// and names its texts by their numbers in the extraction; -1: nothing.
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
  std::unique_ptr<OdDbTable> outputTable;  // free; null: none
  bool titleIsNew = false;                 // not the one that was kept

  OdString dxeFilePath, templatePath;
  bool useTemplate = false, beginPageDone = false;
  bool fileIsNew = false;      // made by this run
  bool forDataLink = false;    // for a table that is there; it has no first page then
  std::set<OdString> listed;   // drawings that its tables show until now
  bool mayListOthers = false;  // nobody noted which
  SavedChoices saved;
  bool isAlone = false;      // the saved choices count, as nobody is asked, and files stay as they are
  bool keepsChoices = true;  // false: the file stays as it is, since another program made it or nothing was chosen
};

class ExtractionPage : public CPropertyPage {
 public:
  ExtractionPage(int templateNumber, EattextSheetData& data) : CPropertyPage(templateNumber), data_(data) {}

 protected:
  bool OnSetActive() override;
  bool OnKillActive() override;
  bool OnQueryCancel() override;

  // What the file of the extraction keeps of this page. Pages that have some show it before anything else.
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

// Writes the file that was asked for. Whether the user went to its end.
bool runExtractionWizard(EattextSheetData& data, CWnd* parent = nullptr);
// Extracts anew for the tables that show this link.
void editExtractionLink(OdDbObjectId link, CWnd* parent = nullptr);

void writeOutputFile(const EattextSheetData& data);
