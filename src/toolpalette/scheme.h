// All tool palettes and palette groups, and the catalog file that stores them: KvTpCatalog.hnx in the folder of the
// setting ToolPalettePath.
#pragma once
#include "toolpalette/tool.h"

// A palette: the tools of one tab.
class YbTcPalette final : public YbTcCategory {
 public:
  enum ViewMode { kIcons, kList, kIconsWithText };

  using YbTcCategory::YbTcCategory;
  const wchar_t* classId() const override { return L"59F1C240-84F8-4899-8F34-D5F3D44208B6"; }
  const wchar_t* xmlElementName() const override { return L"Palette"; }
  std::unique_ptr<YbTcObject> createNew(YbTcScheme& s) const override { return std::make_unique<YbTcPalette>(s); }
  bool canOwn(const YbTcObject& item) const override { return dynamic_cast<const YbTcTool*>(&item); }

  ViewMode viewMode() const { return viewStyle_ == 1 ? kIcons : viewStyle_ == 2 ? kIconsWithText : kList; }
  void setViewMode(ViewMode mode);
  CSize imageSize() const { return size_; }
  bool setImageSize(int width, int height);  // both from 8 to 64

  bool copyFrom(const YbTcObject& other) override;
  void writeXml(XmlElement& element) const override;
  bool readXml(ElementReader& element) override;

 private:
  int viewStyle_ = 3;  // 1: icons; 2: names below icons; 3: names next to icons
  CSize size_{32, 32};
};

// Owns all palettes.
class YbTcPaletteTab final : public YbTcCategory {
 public:
  using YbTcCategory::YbTcCategory;
  const wchar_t* classId() const override { return L"1FB2DD28-E0F1-4D04-B6D4-32C2D29DC0EB"; }
  const wchar_t* xmlElementName() const override { return L"Palettes"; }
  std::unique_ptr<YbTcObject> createNew(YbTcScheme& s) const override { return std::make_unique<YbTcPaletteTab>(s); }
  bool canOwn(const YbTcObject& item) const override { return dynamic_cast<const YbTcPalette*>(&item); }
};

// A palette group: references palettes and owns nested groups.
class YbTcCatalog final : public YbTcCategory {
 public:
  using YbTcCategory::YbTcCategory;
  const wchar_t* classId() const override { return L"5DE63BA6-8FB4-4C16-A95E-C7BF87ED719B"; }
  const wchar_t* xmlElementName() const override { return L"Catalog"; }
  std::unique_ptr<YbTcObject> createNew(YbTcScheme& s) const override { return std::make_unique<YbTcCatalog>(s); }
  bool canOwn(const YbTcObject& item) const override { return dynamic_cast<const YbTcCatalog*>(&item); }
  bool canReference(const YbTcObject& item) const override { return dynamic_cast<const YbTcPalette*>(&item); }
  YbTcObject* importReference(const YbTcObject& item) override;
};

class YbTcScheme {
 public:
  // An imported scheme is untrusted: its command tools ask for permission before they run.
  explicit YbTcScheme(const OdString& folder, bool isImported = false);
  ~YbTcScheme();

  const OdString& folder() const { return folder_; }
  const OdString& file() const { return file_; }  // the file that it was read from
  YbTcCategory& packageTab() { return *packages_; }
  YbTcPaletteTab& paletteTab() { return palettes_; }
  YbTcCatalog& rootCatalog() { return groups_; }
  YbTcCatalog* activeCatalog() const { return active_; }
  bool setActiveCatalog(YbTcCatalog* group);  // must contain a palette; null selects all palettes
  YbTcCategory& shownList();                  // the palettes that have tabs in the window
  YbTcPalette* shownPalette();                // null if there is none
  YbTcObject* findById(const OdString& id);
  std::unique_ptr<YbTcObject> createByClassId(const OdString& id);

  // Into the shown list; an empty name means the default name.
  YbTcPalette* insertPalette(int index, const OdString& name);
  void removePalette(YbTcPalette* palette);  // from the active group, or permanently if none is active

  bool readScheme(const OdString& file);
  bool writeScheme(const OdString& file) const;
  void loadCatalogFile();
  bool saveCatalogFile();  // returns false after reporting the error
  bool isReadOnly() const { return readOnly_; }
  bool isImported() const { return isImported_; }
  void reloadIfChanged();  // reloads the catalog if the folder setting changed or another program saved it

  std::function<void()> onChange;
  void noteChange() {
    if (onChange) onChange();
  }
  void forget(const YbTcObject& gone);

 private:
  void keepOnePalette();
  void noteSaved(const OdString& file);  // records the state of the file, which is now identical to this scheme

  OdString folder_, file_;
  std::string version_;       // of the file when it was last identical to this scheme
  std::set<OdString> known_;  // ids that it contained then
  std::unique_ptr<YbTcCategory> packages_;
  YbTcPaletteTab palettes_{*this};
  YbTcCatalog groups_{*this};
  YbTcCatalog* active_ = nullptr;
  const bool isImported_;
  bool readOnly_ = false, hasReportedError_ = false, lacksEveryday_ = false;
};

YbTcScheme& getScheme();  // the program's scheme, loaded on first use
void closeScheme();
inline constexpr const wchar_t* catalogFileName = L"KvTpCatalog.hnx";

// The tool that was last copied or cut.
namespace toolClipboard {
void copy(const YbTcTool& tool, bool cut);
bool canPaste();
std::unique_ptr<YbTcTool> paste();  // removes a cut tool from its palette
}  // namespace toolClipboard
