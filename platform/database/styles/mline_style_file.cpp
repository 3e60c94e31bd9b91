// Multiline style files (.mln): text files with group number and value on separate lines.
#include "core/path.h"
#include "core/text_file.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/files/support_files.h"
#include "database/styles/linetype_file.h"
#include "database/styles/mline_style.h"
#include "database/symbol_tables.h"

namespace {
// Walks through the lines of a style file as pairs of group number and value. If the file can't be
// read, there are no lines, so the first next() returns -1 and no style results.
class Pairs {
 public:
  explicit Pairs(const OdString& path) {
    if (OdString text; readSupportFile(path, text)) lines_ = linesOf(text);
  }
  // Reads the next group and its value. Returns 0 at the end of a style, -1 at the end of the file.
  int next() {
    while (at_ < lines_.size() && lines_[at_].find(L"MLSTYLE") != OdString::npos) ++at_;
    if (at_ >= lines_.size()) return -1;
    // A blank line or one without a leading number gives 0 here, and so ends the style just as a
    // written 0 does.
    const int number = toInteger(lines_[at_++]);
    // Returns before a value is taken, because the 0 that ends a style has no value line; the next
    // line already belongs to the following style.
    if (!number) return 0;
    value_ = at_ < lines_.size() ? lines_[at_++] : OdString();
    // Values are written with a leading space, which mustn't become part of names.
    value_.trim();
    return number;
  }
  const OdString& text() const { return value_; }
  double real() const { return std::wcstod(value_.c_str(), nullptr); }
  int integer() const { return toInteger(value_); }

 private:
  static int toInteger(const OdString& text) { return int(std::wcstol(text.c_str(), nullptr, 10)); }
  std::vector<OdString> lines_;
  size_t at_ = 0;
  OdString value_;
};

// Ties a bit of group 70 to its getter and setter, so that reading and writing use the same table.
// Bits without an entry are neither read nor written.
struct Flag {
  int bit;
  bool (OdDbMlineStyle::*get)() const;
  void (OdDbMlineStyle::*set)(bool);
};
const Flag flags[] = {{1, &OdDbMlineStyle::filled, &OdDbMlineStyle::setFilled},
                      {2, &OdDbMlineStyle::showMiters, &OdDbMlineStyle::setShowMiters},
                      {16, &OdDbMlineStyle::startSquareCap, &OdDbMlineStyle::setStartSquareCap},
                      {32, &OdDbMlineStyle::startInnerArcs, &OdDbMlineStyle::setStartInnerArcs},
                      {64, &OdDbMlineStyle::startRoundCap, &OdDbMlineStyle::setStartRoundCap},
                      {256, &OdDbMlineStyle::endSquareCap, &OdDbMlineStyle::setEndSquareCap},
                      {512, &OdDbMlineStyle::endInnerArcs, &OdDbMlineStyle::setEndInnerArcs},
                      {1024, &OdDbMlineStyle::endRoundCap, &OdDbMlineStyle::setEndRoundCap}};

}  // namespace

// Collects the groups of one style until its 0, then checks the style as a whole. Elements and
// fill colour wait in local variables, because the elements must be sorted and counted before they
// go into the style.
std::vector<std::unique_ptr<OdDbMlineStyle>> readMlineStyles(const OdString& path, OdDbDatabase& drawing,
                                                             bool* isDamaged) {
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
  size_t elementsToCome = 0;
  bool isComplete = true;
  LinetypeFinder linetypes(drawing, path);
  std::set<OdString, LessNoCase> names, missing;
  for (int group; (group = pairs.next()) >= 0;) {
    // Colour groups don't say what they belong to; their position decides. Before the first 49
    // they mean the fill, afterwards the latest element. In the sequence 62, 71, 49, 62 the first
    // 62 is the fill and the second the element's colour. The reference is taken anew for each
    // group, since push_back() may move the elements.
    OdCmColor& color = elements.empty() ? fill : elements.back().color;
    switch (group) {
      case 2:
        style->setName(pairs.text());
        break;
      case 70:
        for (const Flag& flag : flags) (style.get()->*flag.set)(pairs.integer() & flag.bit);
        break;
      case 3:
        style->setDescription(pairs.text());
        break;
      case 62:
        color = OdCmEntityColor::fromIndex(pairs.integer());
        break;
      case 420:
        // The upper byte marks a true colour, the lower 24 bits are its RGB value. This replaces
        // the index of a preceding 62.
        color.setColor(uint32_t(OdCmEntityColor::kByColor) << 24 | (uint32_t(pairs.integer()) & 0xFFFFFF));
        break;
      case 430:
        color.setNamesFromDictionaryKey(pairs.text());
        break;
      case 51:
        // The file has degrees, the style radians: 90 becomes OdaPI / 2.
        style->setStartAngle(pairs.real() * OdaPI / 180);
        break;
      case 52:
        style->setEndAngle(pairs.real() * OdaPI / 180);
        break;
      case 71:
        // A negative count becomes 0 first; converted directly to size_t, -1 would be a huge
        // number.
        elementsToCome = size_t(std::max(pairs.integer(), 0));
        break;
      case 49:
        // Starts with the linetype ByLayer, which remains if no group 6 follows or its linetype
        // isn't found.
        elements.push_back({pairs.real(), {}, drawing.getLinetypeByLayerId()});
        break;
      case 6:
        if (elements.empty()) break;
        if (const OdDbObjectId linetype = linetypes.find(pairs.text()))
          elements.back().linetype = linetype;
        else
          missing.insert(pairs.text());
        break;
      case 0:
        style->setFillColor(fill);
        // In this order addElement() only has to append.
        std::ranges::stable_sort(elements, std::greater(), &Element::offset);
        for (const Element& e : elements) {
          int index;
          style->addElement(index, e.offset, e.color, e.linetype);
        }
        // The number of elements must equal the count of group 71: with 3 announced and 2 read,
        // the style is dropped and the file counts as damaged. A repeated name is skipped as well,
        // but isn't damage.
        if (style->name().empty() || elements.empty() || elements.size() != elementsToCome) {
          isComplete = false;
        } else if (names.insert(style->name()).second) {
          styles.push_back(std::move(style));
        }
        // The old object has been moved into the list or was rejected, and the next groups need an
        // empty one.
        style = std::make_unique<OdDbMlineStyle>();
        elements.clear();
        fill = {};
        elementsToCome = 0;
        break;
    }
  }
  printMissingLinetypes(missing);
  // Elements or a name left over here belong to a last style without its closing 0. A file that
  // yields no style at all counts as damaged too.
  if (isDamaged) *isDamaged = !isComplete || !elements.empty() || !style->name().empty() || styles.empty();
  return styles;
}

// Takes the first style whose name matches, ignoring case. A style that the drawing already has is
// never replaced; the result is eDuplicateKey then.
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

// A value has exactly one line in this format; a line break within it would shift all groups that
// follow.
static OdString textPair(int group, const OdString& value) { return formatText(L"%d\n %s\n", group, asLine(value)); }

// The index comes first and is always written. For a true colour, 420 then overrides it when read,
// and 430 adds the book name to that colour, so the order matters.
static OdString colorPairs(const OdCmColor& color) {
  OdString text = formatText(L"62\n %d\n", int(color.colorIndex()));
  if (color.isByColor()) text += formatText(L"420\n %d\n", int(color.color() & 0xFFFFFF));
  if (color.isByColor() && color.hasBookName()) text += textPair(430, color.getDictionaryKey());
  return text;
}

// Divides the present file into records, leaves out those with the name of this style and appends
// the new record at the end. The text of the other records is copied rather than rebuilt from
// parsed values.
bool writeMlineStyle(const OdDbMlineStyle& style, const OdString& path, const std::function<bool()>& mayReplace) {
  OdString kept, replaced, text;
  TextEncoding encoding = TextEncoding::kUtf8;
  if (!readToAppend(path, text, encoding)) return false;
  // Keeps all other styles of the file. Values may be 0 as well; only a group number 0 ends a style.
  std::vector<OdString> lines = linesOf(text);
  OdString record, name;
  for (size_t i = 0; i < lines.size(); ++i) {
    record += lines[i] + L"\n";
    const OdString group = OdString(lines[i]).trim();
    if (group == L"0") {
      // Only at the closing 0 is the name certain to be known. Records without a name go to
      // neither string.
      if (!name.empty()) (equalNoCase(name, style.name()) ? replaced : kept) += record;
      record.clear();
      name.clear();
    } else if (group != L"MLSTYLE" && i + 1 < lines.size()) {
      // Takes the value together with its group, so that the value in "70", " 0" isn't compared
      // with the closing 0.
      record += lines[++i] + L"\n";
      if (group == L"2") name = OdString(lines[i]).trim();
    }
  }

  int bits = 0;
  // The reverse of reading group 70: a filled style with a square start cap gives 1 | 16 = 17.
  for (const Flag& flag : flags) bits |= (style.*flag.get)() ? flag.bit : 0;
  OdString made = L"MLSTYLE\n" + textPair(2, style.name()) + formatText(L"70\n %d\n", bits);
  made += textPair(3, style.description()) + colorPairs(style.fillColor());
  made += formatText(L"51\n %.15f\n52\n %.15f\n71\n %d\n", style.startAngle() * 180 / OdaPI,
                     style.endAngle() * 180 / OdaPI, style.numElements());
  // Each element starts with its 49, since the reader assigns the colour and linetype that follow
  // to the latest 49.
  for (int i = 0; i < style.numElements(); ++i) {
    const OdDbMlineStyle::Element& element = style.elementAt(i);
    const auto linetype = open<OdDbSymbolTableRecord>(element.linetype);
    // A linetype that can't be opened is written as BYLAYER.
    made += formatText(L"49\n %.15f\n", element.offset) + colorPairs(element.color) +
            textPair(6, linetype ? linetype->getName() : OdString(L"BYLAYER"));
  }
  made += L"0\n";
  // Nothing is written if the file already has an identical record, or if mayReplace() declines;
  // both count as success. Without a record of this name, mayReplace() isn't called. Only a failed
  // write makes this line return false.
  return replaced == made || (!replaced.empty() && !mayReplace()) || writeTextFile(path, kept + made, encoding);
}
