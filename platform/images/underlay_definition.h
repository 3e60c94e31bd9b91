// Pages of other files that a drawing shows below its own objects. Each definition is one page, sheet or model; those
// of a kind stand in a dictionary of their own. DWF files can't be read here: their sheets stay as the drawing has
// them.
#pragma once
#include <memory>
#include <set>

#include "core/file_version.h"
#include "database/file_definition.h"
#include "database/object.h"
#include "graphics/page_file.h"

class OdDbUnderlayDefinition : public OdDbObject, public FileDefinition {
  ODRX_DECLARE(OdDbUnderlayDefinition)
 public:
  OdString sourceFileName() const override { return sourceName_; }  // as the drawing keeps it
  OdResult setSourceFileName(const OdString& path) override;        // the active file too
  OdResult setActiveFileName(const OdString& path);
  OdString foundFile() const;  // empty when it is missing
  const OdString& itemName() const { return itemName_; }
  OdString part() const override { return itemName_; }
  OdResult setItemName(const OdString& name);

  // eFileNotFound, eInvalidInput for a file that can't be read, eNotApplicable for a kind that can't be read here,
  // eKeyNotFound when the file has no such page. Without a page name the file alone counts.
  OdResult load(const OdString& password = {});
  void unload();
  bool isLoaded() const override { return loaded_; }
  std::vector<UnderlayItem> items() const;  // of the whole file; none when it can't be read
  bool getUnderlayItem(UnderlayItem& item) const;
  // As it was seen last, also when the file is missing now; else a usual page, which shows where it is.
  OdGePoint2d pageStart() const;  // its lower left corner; those of design files lie anywhere
  OdGePoint2d pageSize() const;   // the upper right one

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;
  OdResBufList xData(const OdString& application = {}) const override;  // the size, too
  OdResult setXData(const OdResBufList& data) override;

  std::shared_ptr<const PageFile> file() const;  // null when unloaded or the file can't be read
  void followFile() const;                       // before it is drawn: others may have put a new version in its place
  // The file is yet to be opened, and nobody waits for it: in a window, and where pages come later.
  bool isComing() const;
  int page() const;  // from 0; -1: the file has no such page

 protected:
  OdDbUnderlayDefinition() = default;
  virtual const char* reader() const { return nullptr; }  // of its files; null: nothing reads them
  void subClose() override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  bool isSeen() const { return seen_ != OdGePoint3d(); }
  void followNews() const;  // of the file that was opened
  OdString sourceName_, activeName_, itemName_;
  mutable OdGePoint3d seen_;  // the size of the page, and the code of its unit; none yet: 0
  bool loaded_ = true;
  std::shared_ptr<const PageFile> openFile(const OdString& path, const OdString& password = {}) const;
  mutable std::shared_ptr<const PageFile> file_;
  mutable OpenedFile opened_;
  mutable int triedIn_ = 0;  // the round of search
};

class OdDbPdfDefinition : public OdDbUnderlayDefinition {
  ODRX_CLASS(OdDbPdfDefinition, OdDbUnderlayDefinition)
 protected:
  const char* reader() const override { return pdfReader; }
};
class OdDbDwfDefinition : public OdDbUnderlayDefinition {
  ODRX_CLASS(OdDbDwfDefinition, OdDbUnderlayDefinition)
};
class OdDbDgnDefinition : public OdDbUnderlayDefinition {
  ODRX_CLASS(OdDbDgnDefinition, OdDbUnderlayDefinition)
 protected:
  const char* reader() const override { return designReader; }
};

// Entries of the drawing's named objects.
constexpr const wchar_t* pdfDefinitionsKey = L"ACAD_PDFDEFINITIONS";
constexpr const wchar_t* dwfDefinitionsKey = L"ACAD_DWFDEFINITIONS";
constexpr const wchar_t* dgnDefinitionsKey = L"ACAD_DGNDEFINITIONS";
