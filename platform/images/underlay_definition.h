// Pages of other files (PDF, DGN, DWF) that a drawing shows as underlays. Each definition is one page, sheet or model;
// the definitions of each file type are in a dictionary of their own.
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
  OdString sourceFileName() const override { return sourceName_; }  // as stored in the drawing
  OdResult setSourceFileName(const OdString& path) override;        // also sets the active file
  OdResult setActiveFileName(const OdString& path);
  OdString foundFile() const;  // empty when it is missing
  const OdString& itemName() const { return itemName_; }
  OdString part() const override { return itemName_; }
  OdResult setItemName(const OdString& name);

  // Returns eFileNotFound; eInvalidInput for an unreadable file; eKeyNotFound if there is no such page. Without a page
  // name checks only the file.
  OdResult load(const OdString& password = {});
  void unload();
  bool isLoaded() const override { return loaded_; }
  std::vector<UnderlayItem> items() const;  // all pages of the file; empty if unreadable
  bool getUnderlayItem(UnderlayItem& item) const;
  // Size of the page as last read, even if the file is missing now; a default size if it was never read.
  OdGePoint2d pageStart() const;  // lower left corner, which isn't always 0,0 in design files
  OdGePoint2d pageSize() const;   // upper right corner
  int pageUnits() const;          // INSUNITS code

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;
  OdResBufList xData(const OdString& application = {}) const override;  // includes the page size
  OdResult setXData(const OdResBufList& data) override;

  std::shared_ptr<const PageFile> file() const;  // null if unloaded or unreadable
  // Call before drawing: the file may have been replaced by a new version.
  void followFile() const;
  // Whether the file is still being opened in the background, for a window.
  bool isComing() const;
  int page() const;  // from 0; -1 if there is no such page

 protected:
  OdDbUnderlayDefinition() = default;
  virtual const char* reader() const = 0;  // name of the program that reads these files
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
  mutable FileStamp opened_;
  mutable int triedIn_ = 0;  // searchRound() of the last attempt
};

class OdDbPdfDefinition : public OdDbUnderlayDefinition {
  ODRX_CLASS(OdDbPdfDefinition, OdDbUnderlayDefinition)
 protected:
  const char* reader() const override { return pdfReader; }
};
class OdDbDwfDefinition : public OdDbUnderlayDefinition {
  ODRX_CLASS(OdDbDwfDefinition, OdDbUnderlayDefinition)
 protected:
  const char* reader() const override { return plotReader; }
};
class OdDbDgnDefinition : public OdDbUnderlayDefinition {
  ODRX_CLASS(OdDbDgnDefinition, OdDbUnderlayDefinition)
 protected:
  const char* reader() const override { return designReader; }
};

// Keys of the dictionaries in the drawing's named objects dictionary.
constexpr const wchar_t* pdfDefinitionsKey = L"ACAD_PDFDEFINITIONS";
constexpr const wchar_t* dwfDefinitionsKey = L"ACAD_DWFDEFINITIONS";
constexpr const wchar_t* dgnDefinitionsKey = L"ACAD_DGNDEFINITIONS";
