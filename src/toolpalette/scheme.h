// All palettes and groups of palettes, and the file that keeps them: KvTpCatalog.hnx in the folder of the setting
// ToolPalettePath.
#pragma once
#include "toolpalette/tool.h"

// The tools of one tab.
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
  bool setImageSize(int width, int height);  // each from 8 to 64

  bool copyFrom(const YbTcObject& other) override;
  void writeXml(XmlElement& element) const override;
  bool readXml(ElementReader& element) override;

 private:
  int viewStyle_ = 3;  // 1 pictures, 2 with the names below them, 3 with the names beside them
  CSize size_{32, 32};
};

// Every palette there is.
class YbTcPaletteTab final : public YbTcCategory {
 public:
  using YbTcCategory::YbTcCategory;
  const wchar_t* classId() const override { return L"1FB2DD28-E0F1-4D04-B6D4-32C2D29DC0EB"; }
  const wchar_t* xmlElementName() const override { return L"Palettes"; }
  std::unique_ptr<YbTcObject> createNew(YbTcScheme& s) const override { return std::make_unique<YbTcPaletteTab>(s); }
  bool canOwn(const YbTcObject& item) const override { return dynamic_cast<const YbTcPalette*>(&item); }
};

// A group: it shows palettes and holds further groups.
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
  // An imported one may come from anybody: its tools get only files that came along, and ask before they type.
  explicit YbTcScheme(const OdString& folder, bool isImported = false);
  ~YbTcScheme();

  const OdString& folder() const { return folder_; }
  const OdString& file() const { return file_; }  // that it was read from
  YbTcPaletteTab& paletteTab() { return palettes_; }
  YbTcCatalog& rootCatalog() { return groups_; }
  YbTcCatalog* activeCatalog() const { return active_; }
  bool setActiveCatalog(YbTcCatalog* group);  // one that shows a palette; null: all palettes
  YbTcCategory& shownList();                  // the palettes that the window has tabs for
  YbTcPalette* shownPalette();                // null when there is none
  YbTcObject* findById(const OdString& id);
  std::unique_ptr<YbTcObject> createByClassId(const OdString& id);

  YbTcPalette* insertPalette(int index, const OdString& name);  // into the shown list; an empty name: the usual one
  void removePalette(YbTcPalette* palette);                     // out of the shown group, or for good

  bool readScheme(const OdString& file);
  bool writeScheme(const OdString& file) const;
  void loadCatalogFile();
  bool saveCatalogFile();  // false after the user was told
  bool isReadOnly() const { return readOnly_; }
  bool isImported() const { return isImported_; }
  void follow();  // the setting may name another folder by now, and other programs may have saved there

  std::function<void()> onChange;
  void noteChange() {
    if (onChange) onChange();
  }
  void forget(const YbTcObject& gone);

 private:
  void keepOnePalette();
  void noteSaved(const OdString& file);  // the file and this are the same now

  OdString folder_, file_;
  std::string version_;       // of the file, when it was the same as this
  std::set<OdString> known_;  // the identities that there were then
  std::unique_ptr<YbTcCategory> packages_;
  YbTcPaletteTab palettes_{*this};
  YbTcCatalog groups_{*this};
  YbTcCatalog* active_ = nullptr;
  const bool isImported_;
  bool readOnly_ = false, hasTold_ = false, lacksEveryday_ = false;
};

YbTcScheme& getScheme();  // that of the program; read from its file when it is first asked for
void closeScheme();
inline constexpr const wchar_t* catalogFileName = L"KvTpCatalog.hnx";

// What was copied or cut from a palette last.
namespace toolClipboard {
void copy(const YbTcTool& tool, bool cut);
bool canPaste();
std::unique_ptr<YbTcTool> paste();  // a cut tool leaves its palette now
}  // namespace toolClipboard
