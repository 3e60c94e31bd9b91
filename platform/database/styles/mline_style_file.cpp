// Multiline styles in text files: pairs of lines, group and value.
#include <fstream>

#include "core/path.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/files/support_files.h"
#include "database/styles/mline_style.h"
#include "database/symbol_tables.h"

namespace {
class Pairs {
 public:
  explicit Pairs(const OdString& path) : file_(nativePath(path)) {}
  // The next group, its value at hand; 0 at the end of a style, -1 at the end of the file.
  int next() {
    std::string group, value;
    if (!std::getline(file_, group)) return -1;
    const int number = std::atoi(group.c_str());
    if (!number) return group.find("MLSTYLE") == group.npos ? 0 : next();
    std::getline(file_, value);
    value_ = fromUtf8(value).trim();
    return number;
  }
  const OdString& text() const { return value_; }
  double real() const { return std::wcstod(value_.c_str(), nullptr); }
  int integer() const { return int(std::wcstol(value_.c_str(), nullptr, 10)); }

 private:
  std::ifstream file_;
  OdString value_;
};

OdDbObjectId linetypeNamed(OdDbDatabase& drawing, const OdString& name) {
  auto linetypes = drawing.getSymbolTable(drawing.getLinetypeTableId());
  if (!linetypes->has(name)) drawing.loadLineTypeFile(name, drawing.measurement() ? L"acadiso.lin" : L"acad.lin");
  const OdDbObjectId id = linetypes->getAt(name);
  return id ? id : drawing.getLinetypeByLayerId();
}
}  // namespace

std::vector<std::unique_ptr<OdDbMlineStyle>> readMlineStyles(const OdString& path, OdDbDatabase& drawing) {
  std::vector<std::unique_ptr<OdDbMlineStyle>> styles;
  Pairs pairs(path);
  auto style = std::make_unique<OdDbMlineStyle>();
  struct Element {
    double offset;
    OdCmColor color;
    OdDbObjectId linetype;
  };
  std::vector<Element> elements;
  OdCmColor fill;
  const std::pair<int, void (OdDbMlineStyle::*)(bool)> flags[] = {
      {1, &OdDbMlineStyle::setFilled},          {2, &OdDbMlineStyle::setShowMiters},
      {16, &OdDbMlineStyle::setStartSquareCap}, {32, &OdDbMlineStyle::setStartInnerArcs},
      {64, &OdDbMlineStyle::setStartRoundCap},  {256, &OdDbMlineStyle::setEndSquareCap},
      {512, &OdDbMlineStyle::setEndInnerArcs},  {1024, &OdDbMlineStyle::setEndRoundCap}};
  for (int group; (group = pairs.next()) >= 0;) {
    OdCmColor& color = elements.empty() ? fill : elements.back().color;
    switch (group) {
      case 2:
        style->setName(pairs.text());
        break;
      case 70:
        for (auto [bit, set] : flags) (style.get()->*set)(pairs.integer() & bit);
        break;
      case 3:
        style->setDescription(pairs.text());
        break;
      case 62:
        color = OdCmEntityColor::fromIndex(pairs.integer());
        break;
      case 420:
        color.setColor(uint32_t(OdCmEntityColor::kByColor) << 24 | (uint32_t(pairs.integer()) & 0xFFFFFF));
        break;
      case 430:
        color.setNamesFromDictionaryKey(pairs.text());
        break;
      case 51:
        style->setStartAngle(pairs.real() * OdaPI / 180);
        break;
      case 52:
        style->setEndAngle(pairs.real() * OdaPI / 180);
        break;
      case 49:
        elements.push_back({pairs.real(), {}, drawing.getLinetypeByLayerId()});
        break;
      case 6:
        if (!elements.empty()) elements.back().linetype = linetypeNamed(drawing, pairs.text());
        break;
      case 0:
        style->setFillColor(fill);
        for (const Element& e : elements) {
          int index;
          style->addElement(index, e.offset, e.color, e.linetype);
        }
        if (!style->name().empty() && !elements.empty()) styles.push_back(std::move(style));
        style = std::make_unique<OdDbMlineStyle>();
        elements.clear();
        fill = {};
        break;
    }
  }
  return styles;
}

OdResult kvdbLoadMlineStyleFile(const OdString& name, const OdString& file) {
  OdDbDatabase* drawing = workingDatabase();
  if (!drawing) return eNoDatabase;
  const OdString path = findSupportFile(file, drawing);
  if (path.empty()) return eFileNotFound;
  for (auto& style : readMlineStyles(path, *drawing)) {
    if (!equalNoCase(style->name(), name)) continue;
    auto present = drawing->getMLStyleDictionary(OdDb::kForWrite);
    if (present->has(style->name())) return eDuplicateKey;
    return present->setAt(style->name(), std::move(style)).status();
  }
  return eKeyNotFound;
}
