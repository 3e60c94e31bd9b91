/*
 * Holds a workbook as its raw package parts in files_ and one XML tree per worksheet, and edits
 * the trees in place, so that content it doesn't interpret survives saving. open() fills files_
 * from an archive, a converted .xls file or, for a text file, an empty workbook; load() builds
 * styles, shared texts and sheets from it and computes missing results. Sheet looks cells up
 * through Sheet::Parts, whose nodes point into the sheet's tree, and setPlainText notes each edit
 * in `changed`. save() uses these notes to recompute formulas, writes the affected trees back to
 * files_ and packs all parts.
 */
#include "packages/workbook.h"

#include <array>
#include <cwctype>
#include <set>
#include <unordered_set>

#include <pugixml.hpp>

#include "core/calendar.h"
#include "core/code_page.h"
#include "core/path.h"
#include "core/translation.h"
#include "core/user_break.h"
#include "packages/archive.h"
#include "packages/formula.h"
#include "packages/number_format.h"
#include "packages/old_workbook.h"
#include "packages/xml.h"

using pugi::xml_node;

namespace {

constexpr uint32_t indexedColors[64] = {
    0x000000, 0xFFFFFF, 0xFF0000, 0x00FF00, 0x0000FF, 0xFFFF00, 0xFF00FF, 0x00FFFF, 0x000000, 0xFFFFFF, 0xFF0000,
    0x00FF00, 0x0000FF, 0xFFFF00, 0xFF00FF, 0x00FFFF, 0x800000, 0x008000, 0x000080, 0x808000, 0x800080, 0x008080,
    0xC0C0C0, 0x808080, 0x9999FF, 0x993366, 0xFFFFCC, 0xCCFFFF, 0x660066, 0xFF8080, 0x0066CC, 0xCCCCFF, 0x000080,
    0xFF00FF, 0xFFFF00, 0x00FFFF, 0x800080, 0x800000, 0x008080, 0x0000FF, 0x00CCFF, 0xCCFFFF, 0xCCFFCC, 0xFFFF99,
    0x99CCFF, 0xFF99CC, 0xCC99FF, 0xFFCC99, 0x3366FF, 0x33CCCC, 0x99CC00, 0xFFCC00, 0xFF9900, 0xFF6600, 0x666699,
    0x969696, 0x003366, 0x339966, 0x003300, 0x333300, 0x993300, 0x993366, 0x333399, 0x333333};  // RRGGBB

// Exchanges red and blue: 0x112233 becomes 0x332211. It undoes itself, so it converts between the
// files' order and that of CellLook in both directions.
uint32_t swapped(uint32_t rgb) { return (rgb & 0xFF) << 16 | (rgb & 0xFF00) | (rgb >> 16 & 0xFF); }

// Positive tints lighten, negative ones darken.
uint32_t tinted(uint32_t rgb, double tint) {
  uint32_t out = 0;
  for (int shift : {16, 8, 0}) {
    const double part = rgb >> shift & 0xFF;
    // A positive tint goes part of the way to 255, a negative one scales towards 0: 128 with 0.5
    // gives 191.5, rounded to 192. The clamp handles tints beyond -1 and 1.
    out |= uint32_t(std::clamp(tint < 0 ? part * (1 + tint) : part + (255 - part) * tint, 0.0, 255.0) + 0.5) << shift;
  }
  return out;
}

// A missing attribute arrives as an empty word and gives `usual`.
int placeOf(std::string_view word, int usual) {
  static const std::pair<std::string_view, int> places[] = {{"general", kPlaceGeneral},
                                                            {"left", kPlaceLeft},
                                                            {"center", kPlaceCenter},
                                                            {"right", kPlaceRight},
                                                            {"fill", kPlaceFill},
                                                            {"justify", kPlaceJustify},
                                                            {"top", kPlaceTop},
                                                            {"bottom", kPlaceBottom},
                                                            {"centerContinuous", kPlaceAcross},
                                                            {"distributed", kPlaceDistributed}};
  for (const auto& [name, place] : places) {
    if (name == word) return place;
  }
  return usual;
}

// The character code of an escape sequence such as "_x000D_"; -1: none. A literal "_x" is escaped as "_x005F_x".
int signAt(std::wstring_view text) {
  return text.size() > 6 && text.starts_with(L"_x") && text[6] == L'_' ? hexNumber(text.substr(2), 4) : -1;
}

constexpr int longestText = 32767;  // limit of spreadsheet programs

// Resolves escapes in one pass from the left, so "_x005F_x000D_" gives the literal "_x000D_": the
// first seven characters become "_", and the rest no longer begins with "_x".
OdString fromCell(const char* stored) {
  const OdString written = fromUtf8(stored);
  OdString text;
  for (std::wstring_view rest = written; !rest.empty() && text.length() < longestText;) {
    const int sign = signAt(rest);
    text += sign < 0 ? rest[0] : wchar_t(sign);
    rest.remove_prefix(sign < 0 ? 1 : 7);
  }
  return text;
}

// The reverse of fromCell: a text that looks like an escape gets "_x005F" in front, so that it is
// read back literally.
std::string forCell(OdString text) {
  for (size_t at = 0; (at = text.find(L"_x", at)) != text.npos; ++at)
    if (signAt(std::wstring_view(text).substr(at)) >= 0) {
      text.insert(at, L"_x005F");
      // Steps over the insertion to the original underscore, so that the loop doesn't escape its
      // own output.
      at += 6;
    }
  return utf8(text);
}

// Joins the runs of a rich text. Phonetic readings are left out.
OdString textBelow(xml_node node) {
  OdString text;
  for (xml_node child : node.children()) {
    const std::string_view name = child.name();
    // Plain texts have their characters in a "t" directly below the node, rich ones in a "t"
    // within each "r".
    if (name == "t") text += fromCell(child.text().get());
    if (name == "r") text += fromCell(child.child("t").text().get());
  }
  // fromCell limits each run, but not their sum.
  return text.left(longestText);
}

// Some libraries write a namespace prefix: <x:row>.
void dropPrefix(pugi::xml_document& document) {
  xml_node root = document.document_element();
  const std::string name = root.name();
  const size_t colon = name.find(':');
  if (colon == name.npos) return;
  const std::string prefix = name.substr(0, colon + 1);
  // For a root "x:worksheet" this is the attribute "xmlns:x".
  const pugi::xml_attribute space = root.attribute(("xmlns:" + name.substr(0, colon)).c_str());
  if (std::string_view(space.value()).find("drawingml") != std::string_view::npos)
    return;  // themes always have a prefix
  // Elements lose their prefix, so its namespace must become the default one, or the saved part
  // would have elements without a namespace.
  if (!root.attribute("xmlns")) root.append_attribute("xmlns") = space.value();
  struct Renamer final : pugi::xml_tree_walker {
    explicit Renamer(const std::string& prefix) : prefix(prefix) {}
    bool for_each(xml_node& node) override {
      if (std::string_view(node.name()).starts_with(prefix)) {
        // The copy is needed because set_name may write into the buffer that holds the old name.
        // Attributes such as "r:id" keep their prefix.
        node.set_name(std::string(node.name() + prefix.size()).c_str());
      }
      return true;
    }
    const std::string& prefix;
  } renamer(prefix);
  document.traverse(renamer);
}

// load_buffer works on its own copy, so entries of files_ may be replaced while their trees are in
// use.
bool parse(pugi::xml_document& document, const std::string& bytes) {
  // The second option keeps a text of spaces alone if it is the only content of its element; by
  // default the parser would drop it.
  if (!document.load_buffer(bytes.data(), bytes.size(), pugi::parse_default | pugi::parse_ws_pcdata_single)) {
    return false;
  }
  dropPrefix(document);
  return true;
}

std::string written(const pugi::xml_document& document) {
  struct Writer final : pugi::xml_writer {
    void write(const void* data, size_t size) override { out.append(static_cast<const char*>(data), size); }
    std::string out;
  } writer;
  // Raw output adds no indentation or line breaks, which could become part of texts.
  document.save(writer, "", pugi::format_raw);
  return std::move(writer.out);
}

// Moves the relative cell references of a formula.
std::string movedFormula(std::string_view formula, int rows, int columns) {
  // Shifts up to three capitals followed by digits, except for parts fixed by "$". Moved by one
  // row and one column, "A1+$B2*LOG10(C3)" becomes "B2+$B3*LOG10(D4)".
  std::string out;
  const auto isWord = [](char c) { return isalnum(uint8_t(c)) || c == '_' || c == '.'; };
  for (size_t i = 0; i < formula.size();) {
    // Texts and quoted sheet names are copied whole: in 'A1 B2'!C3 just C3 moves. A doubled quote
    // reads as two adjacent texts. Without a closing quote, the rest of the formula is copied.
    if (formula[i] == '"' || formula[i] == '\'') {
      const size_t end = std::min(formula.find(formula[i], i + 1), formula.size() - 1);
      out += formula.substr(i, end + 1 - i);
      i = end + 1;
      continue;
    }
    size_t at = i;
    const bool fixedColumn = formula[at] == '$';
    at += fixedColumn;
    const size_t letters = at;
    while (at < formula.size() && isupper(uint8_t(formula[at]))) ++at;
    const size_t afterLetters = at;
    const bool fixedRow = at < formula.size() && formula[at] == '$';
    at += fixedRow;
    const size_t digits = at;
    while (at < formula.size() && isdigit(uint8_t(formula[at]))) ++at;
    // A word character or bracket behind the digits means a name or a function, such as LOG10(
    // above.
    const bool isCell = afterLetters > letters && afterLetters - letters <= 3 && at > digits &&
                        (at == formula.size() || (!isWord(formula[at]) && formula[at] != '('));
    if (!isCell) {
      // Copies the whole word. After the "D" of "DATA1" alone, the next round would take "ATA1"
      // for a cell.
      do {
        out += formula[i++];
      } while (i < formula.size() && isWord(formula[i - 1]) && isWord(formula[i]));
      continue;
    }
    CellArea cell;
    areaFromText(fromUtf8(std::string(formula.substr(letters, afterLetters - letters)) +
                          std::string(formula.substr(digits, at - digits))),
                 cell);
    if (fixedColumn) out += '$';
    // References moved beyond the first row or column stay at 1; columnName would give an empty
    // name for 0 or less.
    out += utf8(columnName(std::max(1, cell.left + (fixedColumn ? 0 : columns))));
    if (fixedRow) out += '$';
    out += std::to_string(std::max(1, cell.top + (fixedRow ? 0 : rows)));
    i = at;
  }
  return out;
}

// Names and contents of the parts of a new workbook, copied to files_ by the constructor and by
// openText, which relies on there being one sheet and a cell format.
const char* const
    emptyWorkbook
        [][2] =
            {
                {"[Content_Types].xml",
                 R"(<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/><Override PartName="/xl/workbook.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml"/><Override PartName="/xl/worksheets/sheet1.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.worksheet+xml"/><Override PartName="/xl/styles.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.styles+xml"/></Types>)"},
                {"_rels/.rels",
                 R"(<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="rId1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument" Target="xl/workbook.xml"/></Relationships>)"},
                {"xl/workbook.xml",
                 R"(<workbook xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"><sheets><sheet name="Sheet1" sheetId="1" r:id="rId1"/></sheets></workbook>)"},
                {"xl/_rels/workbook.xml.rels",
                 R"(<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="rId1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/worksheet" Target="worksheets/sheet1.xml"/><Relationship Id="rId2" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/styles" Target="styles.xml"/></Relationships>)"},
                {"xl/styles.xml",
                 R"(<styleSheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"><fonts count="1"><font><sz val="11"/><name val="Calibri"/></font></fonts><fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills><borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders><cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs><cellXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/></cellXfs><cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles></styleSheet>)"},
                {"xl/worksheets/sheet1.xml",
                 R"(<worksheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"><sheetData/></worksheet>)"}};

}  // namespace

// ---- Areas ----

OdString columnName(int column) {
  OdString name;
  // There is no digit for zero, hence the - 1. For 28, 27 % 26 = 1 gives "B" and 27 / 26 = 1 then
  // gives "A" in front: "AB". Zero and negative numbers give an empty name.
  for (; column > 0; column = (column - 1) / 26) name.insert(0, 1, wchar_t(L'A' + (column - 1) % 26));
  return name;
}

static constexpr int lastRow = 1048576, lastColumn = 16384;  // limits of spreadsheet programs

// Takes one reference off the front of `text`: "$AB$12" gives column 28 and row 12. On false,
// `text` may be partly used up.
static bool takeCell(std::wstring_view& text, int& row, int& column) {
  const auto skipMark = [&] {
    if (!text.empty() && text[0] == L'$') text.remove_prefix(1);
  };
  row = column = 0;
  skipMark();
  for (; !text.empty() && foldCase(text[0]) >= L'A' && foldCase(text[0]) <= L'Z'; text.remove_prefix(1)) {
    column = column * 26 + int(foldCase(text[0]) - L'A') + 1;
    // Checked after each letter, as for each digit below, so that a long input can't overflow the
    // int.
    if (column > lastColumn) return false;
  }
  skipMark();
  for (; !text.empty() && text[0] >= L'0' && text[0] <= L'9'; text.remove_prefix(1)) {
    row = row * 10 + int(text[0] - L'0');
    if (row > lastRow) return false;
  }
  return row > 0 && column > 0;
}

// Accepts "B2" as well as "D5:B2", which gives top 2, left 2, bottom 5, right 4. Whole columns
// such as "A:C" are refused, and on false `area` is unchanged.
bool areaFromText(std::wstring_view text, CellArea& area) {
  CellArea found;
  if (!takeCell(text, found.top, found.left)) return false;
  found.bottom = found.top;
  found.right = found.left;
  if (!text.empty()) {
    if (text[0] != L':') return false;
    text.remove_prefix(1);
    if (!takeCell(text, found.bottom, found.right) || !text.empty()) return false;
  }
  area = {std::min(found.top, found.bottom), std::min(found.left, found.right), std::max(found.top, found.bottom),
          std::max(found.left, found.right)};
  return true;
}

OdString areaToText(const CellArea& area) {
  const OdString first = formatText(L"%s%d", columnName(area.left), area.top);
  if (area.rows() <= 1 && area.columns() <= 1) return first;
  return formatText(L"%s:%s%d", first, columnName(area.right), area.bottom);
}

static CellArea joined(const CellArea& a, const CellArea& b) {
  // Rows count from 1, so a top of 0 marks an area that is still empty.
  if (!a.top) return b;
  return {std::min(a.top, b.top), std::min(a.left, b.left), std::max(a.bottom, b.bottom), std::max(a.right, b.right)};
}

// ---- Looks ----

struct Workbook::Styles {
  struct Format {
    CellLook look;
    OdString number;
  };
  // Stays non-empty, so that at() can fall back to the first entry.
  std::vector<Format> formats{Format{{}, L"General"}};

  // If the styles can't be parsed, the one default format remains. Without a theme, just the
  // colours that refer to it are lost.
  void load(const std::string& bytes, const std::string& themeBytes) {
    pugi::xml_document document, themeDocument;
    if (!parse(document, bytes)) return;
    std::vector<uint32_t> theme;
    if (parse(themeDocument, themeBytes)) {
      // The prefix "a:" is still there, because dropPrefix leaves themes alone.
      for (xml_node color : themeDocument.document_element().child("a:themeElements").child("a:clrScheme").children()) {
        // System colours give their name in "val" and the actual colour in "lastClr", so the
        // latter goes first.
        xml_node value = color.first_child();
        const char* rgb =
            value.attribute("lastClr") ? value.attribute("lastClr").value() : value.attribute("val").value();
        theme.push_back(uint32_t(std::strtoul(rgb, nullptr, 16)));
      }
      // The indices of the first four colours are swapped in pairs.
      if (theme.size() >= 4) {
        std::swap(theme[0], theme[1]);
        std::swap(theme[2], theme[3]);
      }
    }
    // `usual` and the result are in the order of CellLook, but the calculation needs RRGGBB; hence
    // the swap on the way in and out.
    const auto colorOf = [&](xml_node color, uint32_t usual) {
      uint32_t rgb = swapped(usual);
      if (pugi::xml_attribute value = color.attribute("rgb")) {
        // The mask removes the opacity: "FFFF0000" gives 0xFF0000.
        rgb = uint32_t(std::strtoul(value.value(), nullptr, 16)) & 0xFFFFFF;
      } else if (pugi::xml_attribute index = color.attribute("indexed"); index && index.as_uint() < 64) {
        rgb = indexedColors[index.as_uint()];
      } else if (pugi::xml_attribute place = color.attribute("theme"); place && place.as_uint() < theme.size()) {
        rgb = theme[place.as_uint()];
      }
      return swapped(tinted(rgb, color.attribute("tint").as_double()));
    };
    const xml_node root = document.document_element();
    // The mere presence of such an element means yes; "val" can still turn it off.
    const auto isOn = [](xml_node mark) { return mark && mark.attribute("val").as_bool(true); };
    std::vector<CellLook> fonts;
    for (xml_node font : root.child("fonts").children("font")) {
      CellLook look;
      if (font.child("name")) look.font = fromUtf8(font.child("name").attribute("val").value());
      look.size = font.child("sz").attribute("val").as_double(11);
      look.bold = isOn(font.child("b"));
      look.italic = isOn(font.child("i"));
      look.struckOut = isOn(font.child("strike"));
      // An element without "val" means a simple underline.
      look.underlined = font.child("u") && std::string_view(font.child("u").attribute("val").value()) != "none";
      look.fontColor = colorOf(font.child("color"), 0);
      // Formats refer to fonts and fills by position, so each element must add exactly one entry,
      // even if it says nothing useful.
      fonts.push_back(look);
    }
    std::vector<uint32_t> fills;
    for (xml_node fill : root.child("fills").children("fill")) {
      const xml_node pattern = fill.child("patternFill");
      const std::string_view type = pattern.attribute("patternType").value();
      // Patterns are shown as a plain fill in their foreground colour; without one the cell stays
      // white.
      const bool isFilled = !type.empty() && type != "none" && pattern.child("fgColor");
      fills.push_back(isFilled ? colorOf(pattern.child("fgColor"), 0xFFFFFF) : 0xFFFFFF);
    }
    std::map<int, OdString> numbers;
    for (xml_node format : root.child("numFmts").children("numFmt")) {
      constexpr int longest = 255;  // limit of spreadsheet programs
      numbers[format.attribute("numFmtId").as_int()] = fromUtf8(format.attribute("formatCode").value()).left(longest);
    }
    formats.clear();
    for (xml_node xf : root.child("cellXfs").children("xf")) {
      Format format;
      const size_t font = xf.attribute("fontId").as_uint(), fill = xf.attribute("fillId").as_uint();
      if (font < fonts.size()) format.look = fonts[font];
      if (fill < fills.size()) format.look.fillColor = fills[fill];
      const xml_node alignment = xf.child("alignment");
      format.look.horizontal = placeOf(alignment.attribute("horizontal").value(), kPlaceGeneral);
      format.look.vertical = placeOf(alignment.attribute("vertical").value(), kPlaceBottom);
      const int number = xf.attribute("numFmtId").as_int();
      const auto own = numbers.find(number);
      // A format defined in the file wins over the built-in one with the same number.
      format.number = own == numbers.end() ? OdString(builtInNumberFormat(number)) : own->second;
      formats.push_back(format);
    }
    if (formats.empty()) formats.push_back({{}, L"General"});
  }
  // Cells may name formats that don't exist; these get the first one.
  const Format& at(unsigned i) const { return formats[i < formats.size() ? i : 0]; }
};

// ---- A sheet ----

struct Sheet::Parts {
  struct Column {
    int last;
    // In characters. 0 if the columns are hidden, negative if the file gives no width, in which
    // case columnWidth() takes the usual one.
    double width;
    unsigned style;
  };
  std::string path;
  // Owns the nodes in `data`, `rows` and `cells`, which are mere pointers into it.
  pugi::xml_document document;
  xml_node data;
  // Sorted like the XML, so that need() finds the neighbour to insert before.
  std::map<int, xml_node> rows;
  std::map<std::pair<int, int>, xml_node> cells;
  // Places that had a formula when the sheet was loaded. Edits don't remove them, so users must
  // check that there still is an "f".
  std::vector<std::pair<int, int>> formulas;
  std::map<std::string, std::pair<int, int>> masters;  // index of a shared formula -> first cell
  std::vector<CellArea> merged;                        // sorted by first row
  std::vector<CellArea> headings;                      // header rows of tables
  std::vector<CellArea> filled;                        // areas of array formulas and data tables
  std::map<int, Column> columns;                       // by first column
  double usualWidth = 0, usualHeight = 15;
  std::set<std::pair<int, int>> changed;  // cells changed since loading

  xml_node cell(int row, int column) const {
    const auto at = cells.find({row, column});
    return at == cells.end() ? xml_node() : at->second;
  }
  // The cell's own look comes first, then that of the row if it is marked as custom, then that of
  // the column. An existing cell without "s" has look 0, whatever its row says.
  unsigned style(int row, int column) const {
    if (const xml_node found = cell(row, column)) return found.attribute("s").as_uint();
    const auto line = rows.find(row);
    if (line != rows.end() && line->second.attribute("customFormat").as_bool()) {
      return line->second.attribute("s").as_uint();
    }
    const Column* const alike = columnAt(column);
    return alike ? alike->style : 0;
  }
  // The last range that starts at or before the column is the one candidate. With ranges 1 to 3
  // and 5 to 9, column 4 finds the first and is refused, as 3 < 4.
  const Column* columnAt(int column) const {
    const auto next = columns.upper_bound(column);
    const Column* const before = next == columns.begin() ? nullptr : &std::prev(next)->second;
    return before && before->last >= column ? before : nullptr;
  }

  // Merged areas don't overlap. Sheets are read row by row, so the areas of the last row are cached.
  CellArea mergedArea(int row, int column) const {
    // next_ only moves forward, so an earlier row than last time means starting over.
    if (row < row_) {
      next_ = 0;
      inRow_.clear();
    }
    // Adds the areas that have begun by this row and still reach it, by their left column. This
    // relies on `merged` being sorted by first row.
    for (row_ = row; next_ < merged.size() && merged[next_].top <= row; ++next_)
      if (merged[next_].bottom >= row) inRow_[merged[next_].left] = merged[next_];
    // Looks for the nearest area to the left. Areas that ended above are removed in passing. One
    // that reaches this row without holding the cell ends the search, because any other area
    // holding it would overlap.
    for (auto at = inRow_.upper_bound(column); at != inRow_.begin();) {
      const CellArea& area = (--at)->second;
      if (area.holds(row, column)) return area;
      if (area.bottom >= row) break;
      at = inRow_.erase(at);
    }
    return {row, column, row, column};
  }

  void load() {
    const xml_node root = document.document_element();
    data = root.child("sheetData");
    // Ensures that need() has a place to add rows to.
    if (!data) data = xml_node(root).append_child("sheetData");
    int row = 0;
    for (xml_node line : data.children("row")) {
      // A row without a number follows the one before, and so does a cell below.
      row = std::clamp(line.attribute("r").as_int(row + 1), 1, lastRow);
      rows[row] = line;
      int column = 0;
      for (xml_node one : line.children("c")) {
        CellArea place;
        // Just the column of the cell's reference is used; its row is that of the enclosing
        // element.
        column = areaFromText(fromUtf8(one.attribute("r").value()), place) ? place.left : column + 1;
        cells[{row, column}] = one;
        const xml_node formula = one.child("f");
        if (!formula) continue;
        formulas.emplace_back(row, column);
        const std::string_view kind = formula.attribute("t").value();
        // The formula stands in the first cell alone, but "ref" names all the cells it fills,
        // which hasFormula() must report too.
        if ((kind == "array" || kind == "dataTable") && areaFromText(fromUtf8(formula.attribute("ref").value()), place))
          filled.push_back(place);
        // Each dependent cell makes a moved copy of this text, so overly long ones aren't accepted
        // as masters.
        const size_t length = std::strlen(formula.text().get());
        if (formula.attribute("si") && length > 0 && length <= longestFormula)
          masters[formula.attribute("si").value()] = {row, column};
      }
    }
    for (xml_node area : root.child("mergeCells").children("mergeCell")) {
      CellArea found;
      if (areaFromText(fromUtf8(area.attribute("ref").value()), found)) merged.push_back(found);
    }
    std::ranges::stable_sort(merged, {}, &CellArea::top);
    for (xml_node one : root.child("cols").children("col")) {
      columns[one.attribute("min").as_int()] = {
          one.attribute("max").as_int(), one.attribute("hidden").as_bool() ? 0 : one.attribute("width").as_double(-1),
          one.attribute("style").as_uint()};
    }
    const xml_node format = root.child("sheetFormatPr");
    usualWidth =
        format.attribute("defaultColWidth").as_double(format.attribute("baseColWidth").as_double(8) + 0.7109375);
    usualHeight = format.attribute("defaultRowHeight").as_double(15);
  }

  // Creates the cell if necessary.
  xml_node need(int row, int column, unsigned style) {
    xml_node& line = rows[row];
    if (!line) {
      // The new entry of `rows` is skipped by upper_bound, so this is the next existing row; the
      // XML must list rows in ascending order.
      const auto next = rows.upper_bound(row);
      line = next == rows.end() ? data.append_child("row") : data.insert_child_before("row", next->second);
      line.append_attribute("r") = row;
    }
    xml_node& found = cells[{row, column}];
    if (!found) {
      const auto next = cells.upper_bound({row, column});
      // The next cell in the map may belong to a later row, and a node can be inserted only before
      // a child of the same parent.
      const bool isBeforeOther = next != cells.end() && next->first.first == row;
      found = isBeforeOther ? line.insert_child_before("c", next->second) : line.append_child("c");
      found.append_attribute("r") = utf8(formatText(L"%s%d", columnName(column), row)).c_str();
      // An existing cell hides the look of its row and column, so the caller passes the look that
      // applied so far.
      if (style) found.append_attribute("s") = style;
      // "spans" is an optional hint on the columns used in the row, which the new cell may lie
      // outside of.
      if (line.attribute("spans")) line.remove_attribute("spans");
    }
    return found;
  }

  // A shared formula is stored in its first cell only.
  std::string formulaOf(int row, int column) const {
    const xml_node formula = cell(row, column).child("f");
    const std::string_view type = formula.attribute("t").value(), index = formula.attribute("si").value();
    // A cell with a text of its own, or without a shared formula, needs no master.
    if (*formula.text().get() || type != "shared") return formula.text().get();
    const auto master = masters.find(std::string(index));
    if (master == masters.end()) return {};
    const auto [masterRow, masterColumn] = master->second;
    // With "A1*2" in the master B2, cell B4 is two rows below and gets "A3*2".
    return movedFormula(cell(masterRow, masterColumn).child("f").text().get(), row - masterRow, column - masterColumn);
  }

  // A shared formula is stored in its first cell only. Gives the other cells their own copies before that is replaced.
  void handFormulaOn(int row, int column, xml_node master) {
    const xml_node formula = master.child("f");
    // Only the first cell has a "ref"; the others can be replaced without harm to the rest.
    if (std::string_view(formula.attribute("t").value()) != "shared" || !formula.attribute("ref")) return;
    const std::string_view index = formula.attribute("si").value();
    if (!masters.contains(std::string(index))) return;
    for (const auto& [place, one] : cells) {
      xml_node other = one.child("f");
      if (one == master || !other || std::string_view(other.attribute("t").value()) != "shared" ||
          index != other.attribute("si").value()) {
        continue;
      }
      // Turns the cell into an ordinary formula: with its own text and without the attributes, it
      // no longer needs the master.
      other.text() = movedFormula(formula.text().get(), place.first - row, place.second - column).c_str();
      other.remove_attribute("t");
      other.remove_attribute("si");
      other.remove_attribute("ref");
    }
  }

 private:
  // The state of mergedArea(), changed even by const calls, so one sheet must not be read from
  // several threads at once.
  mutable int row_ = 0;
  mutable size_t next_ = 0;  // index into merged
  mutable std::map<int, CellArea> inRow_;
};

Sheet::Sheet(Workbook& book) : book_(book), parts_(std::make_unique<Parts>()) {}
// Defined here because unique_ptr needs the complete type Parts to delete it.
Sheet::~Sheet() = default;

bool Sheet::hasFormula(int row, int column) const {
  // Cells filled by an array formula elsewhere have a value, but no "f" of their own.
  return parts_->cell(row, column).child("f") ||
         std::ranges::any_of(parts_->filled, [&](const CellArea& area) { return area.holds(row, column); });
}

bool Sheet::isNumber(int row, int column) const {
  const xml_node cell = parts_->cell(row, column);
  // A cell without a type is a number. A cell without a value isn't, even if it has a look.
  return cell.child("v") && std::string_view(cell.attribute("t").as_string("n")) == "n";
}

bool Sheet::namesColumn(int row, int column) const {
  return std::ranges::any_of(parts_->headings, [&](const CellArea& area) { return area.holds(row, column); });
}

// The type attribute decides where the text is: among the shared texts, within the cell or in "v".
// Texts pass through the format's section for texts, numbers through the others.
OdString Sheet::text(int row, int column) const {
  const xml_node cell = parts_->cell(row, column);
  if (!cell) return {};
  const std::string_view type = cell.attribute("t").value();
  const char* value = cell.child("v").text().get();
  const OdString& format = book_.styles_->at(cell.attribute("s").as_uint()).number;
  const auto shown = [&](const OdString& text) { return shownText(text, format).left(longestText); };
  if (type == "s") {
    const size_t index = std::strtoul(value, nullptr, 10);
    return index < book_.sharedTexts_.size() ? shown(book_.sharedTexts_[index]) : OdString();
  }
  if (type == "inlineStr") return shown(textBelow(cell.child("is")));
  if (type == "str") return shown(fromCell(value));
  if (type == "b") return *value == '1' ? L"TRUE" : L"FALSE";
  // Errors and ISO dates are stored as they are to be shown. An empty value must not reach strtod,
  // which would make it 0.
  if (type == "e" || type == "d" || !*value) return fromCell(value);
  return shownNumber(std::strtod(value, nullptr), format, book_.from1904_);
}

CellLook Sheet::look(int row, int column) const { return book_.styles_->at(parts_->style(row, column)).look; }

bool Sheet::hasLooks() const { return book_.text_.rows.empty(); }

CellArea Sheet::mergedArea(int row, int column) const { return parts_->mergedArea(row, column); }

double Sheet::columnWidth(int column) const {
  const Parts::Column* const own = parts_->columnAt(column);
  // The usual default of 8.7109375 characters gives 61 pixels after rounding down; at 96 pixels
  // per inch, the factor 0.75 makes this 45.75 points.
  const double width = own && own->width >= 0 ? own->width : parts_->usualWidth;
  // Widths are in characters of the default font, seven pixels each.
  return std::floor((256 * width + std::floor(128.0 / 7)) / 256 * 7) * 0.75;
}

double Sheet::rowHeight(int row) const {
  const auto line = parts_->rows.find(row);
  if (line == parts_->rows.end()) return parts_->usualHeight;
  // Hidden rows have height 0, whatever "ht" says.
  return line->second.attribute("hidden").as_bool() ? 0 : line->second.attribute("ht").as_double(parts_->usualHeight);
}

static bool readNumber(OdString text, double& number) {
  text.trim();
  wchar_t* end = nullptr;
  number = std::wcstod(text.c_str(), &end);
  // wcstod also takes "inf", "nan" and hexadecimal numbers, which the set of characters and
  // isfinite() rule out. Empty text and remains such as in "12 kg" fail as well.
  return !text.empty() && !*end && std::isfinite(number) && text.find_first_not_of(L"0123456789+-.eE") == text.npos;
}

// Finds the number that the format shows as the text: tries the digits alone, then times and dates.
static bool numberShownAs(const OdString& text, const OdString& format, bool from1904, double& number) {
  // A candidate counts if the format turns it back into exactly the typed text, so a wrong guess
  // is dropped. `number` is set just then.
  const auto fits = [&](double value) {
    if (shownNumber(value, format, from1904) != text) return false;
    number = value;
    return true;
  };
  OdString digits = text;
  // "1,234.50 €" leaves "1234.50".
  std::erase_if(digits, [](wchar_t c) { return !std::wcschr(L"0123456789.-", c); });
  double value;
  if (readNumber(digits, value)) {
    // Some formats show negative numbers in brackets: "(5)" is -5.
    if (text.find(L'(') != text.npos) value = -value;
    if (fits(value) || fits(value / 100)) return true;
    // Lets a percentage be more precise than the format shows: "12.5%" in a cell with "0%" becomes
    // 0.125, though showing it again gives another text.
    if (text.ends_with(L"%") && shownNumber(1, format, from1904).ends_with(L"%")) {
      number = value / 100;
      return true;
    }
  }
  std::vector<int> parts;
  for (size_t i = 0; i < text.size(); ++i) {
    if (!iswdigit(wint_t(text[i]))) continue;
    if (!i || !iswdigit(wint_t(text[i - 1]))) parts.push_back(0);
    // Collects runs of digits: "2024-03-05" gives 2024, 3 and 5. The limit keeps long runs from
    // overflowing.
    parts.back() = std::min(parts.back() * 10 + int(text[i] - L'0'), 9999);
  }
  if (parts.size() == 2 || parts.size() == 3) {
    const double hours = parts[0] + parts[1] / 60.0 + (parts.size() == 3 ? parts[2] / 3600.0 : 0);
    // A time is a fraction of a day: "1:30" is 1.5 / 24 = 0.0625. Half a day more makes "1:30 PM",
    // half a day less turns 12:30 into "12:30 AM".
    if (fits(hours / 24) || fits(hours / 24 - 0.5) || fits(hours / 24 + 0.5))
      return true;  // also "12:30 AM", "1:30 PM"
  }
  if (parts.size() < 3 || parts.size() > 6) return false;
  // Day 0 is 1899-12-30 because spreadsheet programs count a 29 February 1900 that didn't exist.
  // From 1900-03-01, which is day 61, the numbers agree.
  const double firstDay = from1904 ? calendarDate(1904, 1, 1).days : calendarDate(1899, 12, 30).days;
  // Parts of the time that weren't typed become 0.
  parts.resize(6);
  // Tries year-month-day, day-month-year and month-day-year. The comparison in fits() lets the
  // format decide whether "03/04/2024" is in April or March.
  for (const auto& [year, month, day] : {std::array{0, 1, 2}, std::array{2, 1, 0}, std::array{2, 0, 1}}) {
    // Two-digit years below 30 are in this century: 29 means 2029, 30 means 1930.
    const int y = parts[size_t(year)], century = y < 30 ? 2000 : y < 100 ? 1900 : 0;
    const OdDbDate date =
        calendarDate(y + century, parts[size_t(month)], parts[size_t(day)], parts[3], parts[4], parts[5]);
    if (fits(date.days - firstDay)) return true;
  }
  return false;
}

// nullopt means that the input stays a text, as it does in cells with the format "@".
std::optional<double> Sheet::numberFor(int row, int column, const OdString& text) const {
  const OdString& format = book_.styles_->at(parts_->style(row, column)).number;
  double number;
  const bool isOfDigits = text.find_first_not_of(L"0123456789") == text.npos;  // keep leading zeros: 0112
  // Digits count only if they survive the conversion: "0112" and numbers of more than 15 digits
  // remain texts, unless the cell's format shows a number in just this way.
  const bool isNumber = readNumber(text, number) && (!isOfDigits || formatText(L"%.15g", number) == text);
  if (format == L"@" || (!isNumber && !numberShownAs(text, format, book_.from1904_, number))) return {};
  return number;
}

// Decides like setText(), but leaves the cell as it is.
OdString Sheet::textShownFor(int row, int column, const OdString& text) const {
  const std::optional<double> number = numberFor(row, column, text);
  return number ? shownNumber(*number, book_.styles_->at(parts_->style(row, column)).number, book_.from1904_) : text;
}

void Sheet::setText(int row, int column, const OdString& text) {
  const std::optional<double> number = numberFor(row, column, text);
  if (!number) return setPlainText(row, column, text);
  // Leaves an existing cell without content or type, which therefore holds a number once "v" is
  // added. It also takes care of shared formulas and the note of the change.
  setPlainText(row, column, {});
  // For a place outside of the sheet, cell() gives an empty node, on which these calls have no
  // effect.
  parts_->cell(row, column).append_child("v").text() = utf8(formatText(L"%.15g", *number)).c_str();
}

// Removes control characters, which are invalid in XML.
static OdString textOfCell(OdString text) {
  std::erase_if(text, [](wchar_t c) {
    // Also removes surrogates and the two invalid codes 0xFFFE and 0xFFFF, which `c | 1` makes
    // equal.
    return (c < L' ' && c != L'\t' && c != L'\n' && c != L'\r') || (c >= 0xD800 && c < 0xE000) || (c | 1) == 0xFFFF;
  });
  return text.left(longestText);
}

void Sheet::setPlainText(int row, int column, const OdString& typed) {
  const OdString text = textOfCell(typed);
  // Places beyond the limits are ignored without an error.
  if (row < 1 || column < 1 || row > lastRow || column > lastColumn) return;
  // Takes the look from the row or column before the cell exists, since afterwards the cell's own
  // look would count.
  xml_node cell = parts_->need(row, column, parts_->style(row, column));
  // Must come before the children are removed, as it reads the formula that is about to go.
  parts_->handFormulaOn(row, column, cell);
  cell.remove_children();
  // The type and the two references to metadata describe the old value.
  cell.remove_attribute("t");
  cell.remove_attribute("cm");
  cell.remove_attribute("vm");
  if (!text.empty()) {
    // The text is stored in the cell itself, so the shared texts, to which other cells refer, stay
    // as they are.
    cell.append_attribute("t") = "inlineStr";
    xml_node content = cell.append_child("is").append_child("t");
    // Keeps other programs from dropping spaces at the start and end.
    content.append_attribute("xml:space") = "preserve";
    content.text() = forCell(text).c_str();
  }
  // The used area only grows; clearing a cell at its edge doesn't shrink it.
  used_ = joined(used_, {row, column, row, column});
  parts_->changed.emplace(row, column);
}

// ---- The workbook ----

Workbook::Workbook() {
  for (const auto& [name, text] : emptyWorkbook) files_[name] = text;
  load();
}
Workbook::~Workbook() = default;

// Returns false so that callers can report and return in one statement.
bool Workbook::failed(std::wstring_view why) {
  error_ = why;
  return false;
}

static constexpr Text tooLarge{0, L"The workbook has too many cells."};

// Builds a workbook around the text file. text_ keeps the original values, which saveText() needs
// to write unchanged ones as they were.
bool Workbook::openText(std::wstring_view path, std::wstring_view title) {
  // An empty file may still be being written.
  if (!text_.read(path) || text_.rows.empty()) return failed(Text{0, L"The file cannot be read."});
  // Counted before any cell is created, because a cell takes far more memory than a short value.
  size_t cells = 0;
  for (const auto& row : text_.rows) cells += row.size();
  if (cells > mostMarks) return failed(tooLarge);
  for (const auto& [name, text] : emptyWorkbook) files_[name] = text;
  // Creates new styles and clears the notes of changes, so it must come before the formats and
  // cells are set. The notes made by the loop below remain, so saving as .xlsx writes the sheet.
  load();
  for (auto& format : styles_->formats) format.number = L"@";  // text, so that 1.10 isn't shown as 1.1
  renameSheet(0, withoutExtension(fileName(title)));
  for (size_t row = 0; row < text_.rows.size(); ++row) {
    for (size_t column = 0; column < text_.rows[row].size(); ++column) {
      sheet(0).setPlainText(int(row) + 1, int(column) + 1, unmarkedValue(text_.rows[row][column]));
    }
  }
  // That row just names the separator. It is hidden rather than left out, so that rows of the
  // sheet and of text_ keep matching.
  if (text_.tellsSeparator) sheet(0).parts_->rows[1].append_attribute("hidden") = true;
  return true;
}

// Carries the first sheet back into text_, whose rows and values are extended where needed but not
// removed.
bool Workbook::saveText(std::wstring_view path) {
  const CellArea& used = sheet(0).usedArea();
  if (text_.rows.size() < size_t(used.bottom)) text_.rows.resize(size_t(used.bottom));
  for (int row = 1; row <= used.bottom; ++row) {
    auto& values = text_.rows[size_t(row) - 1];
    for (int column = 1; column <= used.right; ++column) {
      const OdString text = sheet(0).text(row, column);
      // A short row grows only for a value that isn't empty, so it doesn't gain separators at its
      // end.
      if (values.size() < size_t(column) && !text.empty()) values.resize(size_t(column));
      if (values.size() < size_t(column)) continue;
      OdString& value = values[size_t(column) - 1];
      // Filters the old value as setPlainText did, or a removed control character would look like
      // an edit.
      if (textOfCell(unmarkedValue(value)) != text) value = markedValue(text);  // unchanged values keep their spelling
    }
  }
  return text_.write(path) || failed(Text{0, L"The file cannot be written."});
}

static bool isOfText(std::wstring_view path) { return equalNoCase(fileExtension(path), L".csv"); }

// `name` decides whether the file is read as text, while the contents come from `path`. The
// handler covers the whole function, since building trees may run out of memory at any step.
bool Workbook::open(std::wstring_view path, std::wstring_view name) try {
  files_.clear();
  isOld_ = !isOfText(name) && isCompoundFile(path);
  constexpr uint64_t largest = 100 << 20;  // for files without compression
  FileStatus file;
  if ((isOld_ || isOfText(name)) && fileStatus(path, file) && file.size > largest) return failed(tooLarge);
  if (isOfText(name)) return openText(path, name);
  if (isOld_) {
    // readOldWorkbook sets error_ itself, so the message here is for load() alone.
    return readOldWorkbook(path, files_, error_) &&
           (load() || failed(Text{0, L"The file is not a supported workbook."}));
  }
  Archive archive;
  if (!archive.open(path)) return failed(archive.error());
  // A small archive may expand to a large text, and that to a much larger tree.
  uint64_t room = uint64_t(1) << 30;
  size_t marks = 0;
  for (const OdString& name : archive.names()) {
    std::string bytes;
    // `room` is what remains of 1 GiB for all parts together, so many medium parts are limited
    // like a single large one.
    if (!archive.read(name, bytes, room)) return failed(archive.error());
    room -= bytes.size();
    // Added up over all parts before the first one is parsed, as the trees are what takes most
    // memory.
    if ((marks += marksIn(bytes)) > mostMarks) return failed(tooLarge);
    files_[utf8(name)] = std::move(bytes);
  }
  return load() || failed(Text{0, L"The file is not a supported workbook."});
} catch (const std::bad_alloc&) {
  // Also reached when the conversion of an .xls file exceeds its limit and throws.
  return failed(tooLarge);
}

// The part that a relationship in the folder "xl/" refers to.
static std::string partName(std::string_view target) {
  // "worksheets/sheet1.xml" gives "xl/worksheets/sheet1.xml"; "/xl/styles.xml" and
  // "../xl/styles.xml" both give "xl/styles.xml".
  if (target.starts_with('/')) return std::string(target.substr(1));
  return target.starts_with("../") ? std::string(target.substr(3)) : "xl/" + std::string(target);
}

// Computes formulas whose stored results are missing or outdated.
class Workbook::Results {
 public:
  explicit Results(Workbook& book) : book_(book) {}

  // The first value must stay 0, since compute() tests `which` for the other two, which recompute
  // formulas that already have a result.
  enum Which { kWithoutResult, kAll, kOfChangedCells };
  bool compute(Which which) {  // true: spreadsheet programs must recalculate the workbook
    which_ = which;
    // All formulas of all sheets are marked before any is computed, because find() follows
    // references into other sheets and must know which values there are outdated.
    for (const auto& sheet : book_.sheets_) {
      for (const auto& [row, column] : sheet->parts_->formulas) {
        const xml_node cell = sheet->parts_->cell(row, column);
        if (cell.child("f") && (which || !*cell.child("v").text().get())) waiting_.emplace(cell.internal_object());
      }
    }
    for (const auto& sheet : book_.sheets_) {
      for (const auto& [row, column] : sheet->parts_->formulas) find(*sheet, row, column);
    }
    // Formulas still waiting were not reached, for example because Esc was typed.
    return isStale_ || !waiting_.empty();
  }

 private:
  // Gives the value of a cell, computing it first if it is waiting. nullopt means that there is
  // none to rely on: an error, a circular reference, a formula that can't be computed or the end
  // of the work.
  std::optional<FormulaCell> find(const Sheet& sheet, int row, int column) {
    constexpr int64_t mostCells = 20'000'000, deepest = 500;
    if (++asked_ > mostCells || isEscTyped()) return std::nullopt;
    xml_node cell = sheet.parts_->cell(row, column);
    if (waiting_.erase(cell.internal_object())) {  // a second visit means a circular reference
      inWork_.insert(cell.internal_object());
      // After an edit, a stored result may stay as long as none of the cells it asks for has
      // changed.
      bool stays = which_ == kOfChangedCells && *cell.child("v").text().get();
      const auto ask = [&](std::string_view name, int r, int c) {
        const Sheet* other = name.empty() ? &sheet : book_.findSheet(fromUtf8(name));
        const auto found = other ? find(*other, r, c) : std::nullopt;
        // Must come after find(), which may compute the other cell and note it as changed; this is
        // how an edit spreads along a chain of formulas.
        stays = stays && other && !other->parts_->changed.contains({r, c});
        return found;
      };
      // Each reference to a waiting formula nests several calls, so the depth is limited to
      // protect the stack.
      const auto value = ++depth_ > deepest ? std::nullopt : computeFormula(sheet.parts_->formulaOf(row, column), ask);
      --depth_;
      if (!value) {
        // The cell remains in inWork_, so later requests fail at once instead of computing it
        // again. The result stored in the file stays.
        isStale_ = true;
        return std::nullopt;
      }
      inWork_.erase(cell.internal_object());
      if (!stays) {
        // Computed results are numbers, so a type left from an earlier text or error would be
        // wrong.
        cell.remove_attribute("t");
        xml_node result = cell.child("v");
        if (!result) result = cell.append_child("v");
        result.text() = utf8(formatText(L"%.15g", *value)).c_str();
        sheet.parts_->changed.emplace(row, column);
        isStale_ = true;
      }
    }
    // Either this formula is being computed further up, or it has failed before.
    if (inWork_.contains(cell.internal_object())) return std::nullopt;
    const std::string_view type = cell.attribute("t").value();
    const char* value = cell.child("v").text().get();
    if (type == "e") return std::nullopt;
    if (type == "b") return FormulaCell{double(*value == '1')};
    if (!type.empty() && type != "n") return FormulaCell{0, false, true};
    // A missing or empty cell counts as 0, with the second field false to tell it from a real
    // zero.
    return FormulaCell{std::strtod(value, nullptr), *value != 0};
  }

  Workbook& book_;
  Which which_ = kAll;
  bool isStale_ = false;
  // Cells to compute, and cells begun but not finished or failed. The keys are addresses of nodes,
  // which stay valid as no cell is removed meanwhile.
  std::unordered_set<const void*> waiting_, inWork_;
  int64_t asked_ = 0, depth_ = 0;
};

// The header rows of the tables in a sheet.
static std::vector<CellArea> headingsOfTables(const std::map<std::string, std::string>& files, const std::string& sheet,
                                              std::set<std::string>& read) {
  std::vector<CellArea> headings;
  const size_t name = sheet.rfind('/') + 1;
  // The relationships of "xl/worksheets/sheet1.xml" are in "xl/worksheets/_rels/sheet1.xml.rels".
  // A sheet without that part has no tables.
  const auto own = files.find(sheet.substr(0, name) + "_rels/" + sheet.substr(name) + ".rels");
  pugi::xml_document relations, table;
  if (own == files.end() || !parse(relations, own->second)) return headings;
  for (xml_node relation : relations.document_element().children("Relationship")) {
    const std::string_view target = relation.attribute("Target").value();
    // Just the last part of the target is used, so relative and absolute ones both work.
    // Relationships to other things, such as drawings, are skipped unless a table has the same
    // file name.
    const auto part = files.find("xl/tables/" + std::string(target.substr(target.rfind('/') + 1)));
    if (part == files.end() || !read.insert(part->first).second || !parse(table, part->second)) continue;
    const xml_node root = table.document_element();
    CellArea area;
    // One header row is the default; a table may turn it off with 0.
    if (!root.attribute("headerRowCount").as_int(1) || !areaFromText(fromUtf8(root.attribute("ref").value()), area))
      continue;
    headings.push_back({area.top, area.left, area.top, area.right});
  }
  return headings;
}

// Rebuilds everything from files_, so it can be called again after files_ was filled anew. False
// if a main part can't be parsed or no worksheet is left.
bool Workbook::load() {
  sheets_.clear();
  sharedTexts_.clear();
  styles_ = std::make_unique<Styles>();
  pugi::xml_document book, relations;
  if (!parse(book, files_["xl/workbook.xml"]) || !parse(relations, files_["xl/_rels/workbook.xml.rels"])) return false;
  std::map<std::string, std::string> targets;
  std::string styles, theme, texts;
  for (xml_node relation : relations.document_element().children("Relationship")) {
    const std::string part = partName(relation.attribute("Target").value());
    const std::string_view type = relation.attribute("Type").value();
    targets[relation.attribute("Id").value()] = part;
    if (type.ends_with("/styles")) styles = part;
    if (type.ends_with("/theme")) theme = part;
    if (type.ends_with("/sharedStrings")) texts = part;
  }
  styles_->load(files_[styles], files_[theme]);
  pugi::xml_document shared;
  if (parse(shared, files_[texts])) {
    // Cells refer to these texts by position, so empty ones are kept too.
    for (xml_node text : shared.document_element().children("si")) sharedTexts_.push_back(textBelow(text));
  }
  files_.erase("");  // added by lookups of missing parts
  from1904_ = book.document_element().child("workbookPr").attribute("date1904").as_bool();
  std::set<std::string> read;  // each part once, since several sheets may name the same one
  for (xml_node entry : book.document_element().child("sheets").children("sheet")) {
    // The prefix of this attribute is up to the program that wrote the file, so its end is
    // compared.
    const pugi::xml_attribute id = entry.find_attribute(
        [](const pugi::xml_attribute& attribute) { return std::string_view(attribute.name()).ends_with(":id"); });
    const std::string& path = targets[id.value()];
    auto sheet = std::unique_ptr<Sheet>(new Sheet(*this));
    // The order of the tests matters: looking up files_[path] first would add an empty part under
    // that name.
    if (!files_.count(path) || !read.insert(path).second || !parse(sheet->parts_->document, files_[path])) continue;
    if (std::string_view(sheet->parts_->document.document_element().name()) != "worksheet") continue;  // chart sheet
    sheet->name_ = fromUtf8(entry.attribute("name").value());
    sheet->hidden_ = std::string_view(entry.attribute("state").value()).ends_with("idden");  // or "veryHidden"
    sheet->parts_->path = path;
    sheet->parts_->load();
    sheet->parts_->headings = headingsOfTables(files_, path, read);
    const xml_node protection = sheet->parts_->document.document_element().child("sheetProtection");
    sheet->protected_ =
        protection && (protection.attribute("sheet").as_bool() || protection.attribute("objects").as_bool() ||
                       protection.attribute("scenarios").as_bool());
    for (const auto& [place, cell] : sheet->parts_->cells) {
      const auto [row, column] = place;
      sheet->used_ = joined(sheet->used_, {row, column, row, column});
    }
    // A merged area may reach beyond the last cell that is stored.
    for (const CellArea& area : sheet->parts_->merged) sheet->used_ = joined(sheet->used_, area);
    sheets_.push_back(std::move(sheet));
  }
  const xml_node computing = book.document_element().child("calcPr");
  // Has to wait until all sheets are loaded, since formulas may refer to any of them.
  Results(*this).compute(computing.attribute("fullCalcOnLoad").as_bool() ? Results::kAll : Results::kWithoutResult);
  // Results computed while loading are no edits; without this, save() would take an untouched
  // workbook for a changed one.
  for (const auto& sheet : sheets_) sheet->parts_->changed.clear();
  return !sheets_.empty();
}

Sheet* Workbook::findSheet(std::wstring_view name) {
  for (const auto& sheet : sheets_) {
    if (equalNoCase(sheet->name(), name)) return sheet.get();
  }
  return nullptr;
}

void Workbook::renameSheet(int i, const OdString& name) {
  pugi::xml_document book;
  if (!parse(book, files_["xl/workbook.xml"])) return;
  for (xml_node entry : book.document_element().child("sheets").children("sheet")) {
    // Compares with the old name, so name_ may be replaced only after this loop.
    if (fromUtf8(entry.attribute("name").value()) == sheet(i).name()) entry.attribute("name") = utf8(name).c_str();
  }
  files_["xl/workbook.xml"] = written(book);
  sheet(i).name_ = name;
}

bool Workbook::save(std::wstring_view path) {
  if (isOfText(path)) return saveText(path);
  if (isOld_)
    return failed(Text{0, L"Workbooks in the old .xls format cannot be written. Save the workbook as .xlsx first."});
  // Must be known before compute(), which adds its own results to the notes of changes.
  const bool changed = std::ranges::any_of(sheets_, [](const auto& sheet) { return !sheet->parts_->changed.empty(); });
  const bool hasNewResults = changed && Results(*this).compute(Results::kOfChangedCells);
  for (const auto& sheet : sheets_) {
    // After any edit, sheets with formulas are written as well, as results in them may have been
    // replaced.
    const bool hasResults = changed && !sheet->parts_->formulas.empty();
    // Empties the notes as it reads them, so that the next call starts from the state saved here.
    if (std::exchange(sheet->parts_->changed, {}).empty() && !hasResults) continue;
    xml_node root = sheet->parts_->document.document_element();
    if (xml_node size = root.child("dimension")) size.attribute("ref") = utf8(areaToText(sheet->used_)).c_str();
    files_[sheet->parts_->path] = written(sheet->parts_->document);
  }
  pugi::xml_document book, types, relations;
  if (changed && parse(book, files_["xl/workbook.xml"])) {
    // Removes the calculation chain, which may list cells that no longer have a formula.
    xml_node root = book.document_element(), computing = root.child("calcPr");
    // The position of "calcPr" is fixed. The list runs from its nearest possible neighbour to the
    // farthest, and the first one present wins.
    for (const char* before : {"definedNames", "externalReferences", "functionGroups", "sheets"}) {
      if (!computing && root.child(before)) computing = root.insert_child_after("calcPr", root.child(before));
    }
    if (hasNewResults) {
      // Removed first, so that the attribute doesn't appear twice. It tells spreadsheet programs
      // to recalculate everything when they open the file.
      computing.remove_attribute("fullCalcOnLoad");
      computing.append_attribute("fullCalcOnLoad") = "1";
    }
    files_["xl/workbook.xml"] = written(book);
    // Runs on only if the chain existed. The part, its content type and its relationship must go
    // together, as a reference to a missing part would make the package invalid.
    if (files_.erase("xl/calcChain.xml") && parse(types, files_["[Content_Types].xml"]) &&
        parse(relations, files_["xl/_rels/workbook.xml.rels"])) {
      types.document_element().remove_child(
          types.document_element().find_child_by_attribute("Override", "PartName", "/xl/calcChain.xml"));
      for (xml_node relation : relations.document_element().children("Relationship")) {
        if (!std::string_view(relation.attribute("Type").value()).ends_with("/calcChain")) continue;
        relations.document_element().remove_child(relation);
        // The loop must not go on from a node that has just been removed.
        break;
      }
      files_["[Content_Types].xml"] = written(types);
      files_["xl/_rels/workbook.xml.rels"] = written(relations);
    }
  }
  ArchiveWriter writer(path);
  // Parts without changes go out with the bytes they came in with.
  for (const auto& [name, bytes] : files_) writer.add(fromUtf8(name), bytes);
  return writer.close() || failed(writer.error());
}
