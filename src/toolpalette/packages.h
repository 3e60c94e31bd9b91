// Definitions of layers and linetypes that are stored with tools, to create them in drawings that don't have them.
#pragma once
#include "core/color.h"
#include "database/id.h"
#include "toolpalette/objects.h"

class OdDbDatabase;

// Parses a colour in a catalog file: "RGB:255,0,0", "Red", "Color 12", "ByLayer", "ByBlock", an index, or
// "BOOK$COLOUR". Returns false for an empty text.
bool toolColorFromText(OdString text, OdCmColor& color);
OdString toolColorText(const OdCmColor& color);  // for files, independent of the language
OdString shownToolColor(const OdString& text);   // for display

inline bool isByName(const OdString& name) { return equalNoCase(name, L"ByLayer") || equalNoCase(name, L"ByBlock"); }

class YbTcPackage : public YbTcObject {
 public:
  using YbTcObject::YbTcObject;

 protected:
  void writeHead(XmlElement& element) const;
  bool readHead(ElementReader& element);
};

class YbTcLineType final : public YbTcPackage {
 public:
  using YbTcPackage::YbTcPackage;
  const wchar_t* classId() const override { return L"E6E71D50-D360-430d-98C4-7600D952AAD6"; }
  const wchar_t* xmlElementName() const override { return L"LineType"; }
  std::unique_ptr<YbTcObject> createNew(YbTcScheme& s) const override { return std::make_unique<YbTcLineType>(s); }

  bool readFromDrawing(OdDbDatabase& drawing, const OdString& name);
  bool writeToDrawing(OdDbDatabase& drawing) const;  // keeps an existing linetype of that name

  bool copyFrom(const YbTcObject& other) override;
  void writeXml(XmlElement& element) const override;
  bool readXml(ElementReader& element) override;

 private:
  enum Flag { kUpright = 1, kText = 2, kShape = 4, kReadable = 8 };
  struct Dash {
    OdString text{}, style = L"Standard";  // text style, or shape file for shapes
    double xOffset = 0, yOffset = 0, scale = 1, length = 0, rotation = 0;
    int type = 0, shape = 0;
  };
  OdString comments_;
  std::vector<Dash> dashes_;
};

class YbTcLayer final : public YbTcPackage {
 public:
  using YbTcPackage::YbTcPackage;
  const wchar_t* classId() const override { return L"859A4D96-2891-4822-AA36-16AFC33FB4AF"; }
  const wchar_t* xmlElementName() const override { return L"Layer"; }
  std::unique_ptr<YbTcObject> createNew(YbTcScheme& s) const override { return std::make_unique<YbTcLayer>(s); }

  bool readFromDrawing(OdDbDatabase& drawing, const OdString& name);
  bool writeToDrawing(OdDbDatabase& drawing) const;  // keeps an existing layer of that name

  bool copyFrom(const YbTcObject& other) override;
  void writeXml(XmlElement& element) const override;
  bool readXml(ElementReader& element) override;

 private:
  OdString color_;
  int plots_ = 1, lineweight_ = OdDb::kLnWtByLwDefault;
  YbTcLineType linetype_{scheme()};
};

class YbTcPackageTab final : public YbTcCategory {
 public:
  using YbTcCategory::YbTcCategory;
  const wchar_t* classId() const override { return L"AC4B6D7C-7328-4155-A973-0148D8ABAB24"; }
  const wchar_t* xmlElementName() const override { return L"Packages"; }
  std::unique_ptr<YbTcObject> createNew(YbTcScheme& s) const override { return std::make_unique<YbTcPackageTab>(s); }
  bool canOwn(const YbTcObject& item) const override;  // names are unique per kind
};
