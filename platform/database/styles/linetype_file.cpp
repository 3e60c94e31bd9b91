#include "database/styles/linetype_file.h"

#include <fstream>

#include "core/path.h"
#include "database/database.h"
#include "database/files/support_files.h"
#include "database/styles/text_style.h"
#include "database/symbol_names.h"
#include "graphics/font.h"

bool readLinetypeFile(const OdString& path, std::vector<LinetypeDefinition>& definitions) {
  std::ifstream file(nativePath(path));
  if (!file) return false;
  std::string bytes;
  bool wantsPattern = false;
  while (std::getline(file, bytes)) {
    if (bytes.starts_with("\xEF\xBB\xBF")) bytes.erase(0, 3);
    OdString line = fromUtf8(bytes).trim();
    if (line.starts_with(L'*')) {
      const size_t comma = std::min(line.find(L','), line.size());
      definitions.push_back({OdString(line.substr(1, comma - 1)).trim(), line.mid(int(comma) + 1).trim(), {}});
      wantsPattern = true;
    } else if (wantsPattern && !line.empty() && !line.starts_with(L';')) {
      definitions.back().pattern = line;
      wantsPattern = false;
    }
  }
  std::erase_if(definitions, [](const LinetypeDefinition& d) { return d.name.empty() || d.pattern.empty(); });
  return true;
}

namespace {
// Parts between commas; brackets and quotes hold theirs together.
std::vector<OdString> partsOf(const OdString& text) {
  std::vector<OdString> parts(1);
  bool quoted = false;
  int depth = 0;
  for (wchar_t c : text) {
    if (c == L'"') quoted = !quoted;
    if (!quoted && c == L'[') ++depth;
    if (!quoted && c == L']') --depth;
    if (c == L',' && !quoted && !depth) {
      parts.emplace_back();
    } else {
      parts.back() += c;
    }
  }
  for (OdString& part : parts) part.trim();
  return parts;
}

bool numberFrom(const OdString& text, double& value) {
  wchar_t* end;
  value = std::wcstod(text.c_str(), &end);
  return end != text.c_str() && !*end && std::isfinite(value);
}

template <class Record>
OdDbObjectId styleWhere(OdDbDatabase& drawing, Record&& isWanted) {
  for (OdDbObjectId id : drawing.getSymbolTable(drawing.getTextStyleTableId())->newIterator()) {
    if (isWanted(*open<OdDbTextStyleTableRecord>(id))) return id;
  }
  return {};
}

OdDbObjectId textStyle(OdDbDatabase& drawing, const OdString& name) {
  auto styles = drawing.getSymbolTable(drawing.getTextStyleTableId());
  const OdDbObjectId id = styles->getAt(name);
  return id ? id : drawing.textstyle();
}

OdDbObjectId shapeFile(OdDbDatabase& drawing, const OdString& file) {
  const OdDbObjectId known = styleWhere(drawing, [&](const OdDbTextStyleTableRecord& style) {
    return style.isShapeFile() && equalNoCase(style.fileName(), file);
  });
  if (known) return known;
  auto style = std::make_unique<OdDbTextStyleTableRecord>();
  style->setIsShapeFile(true);
  style->setFileName(file);
  return drawing.getSymbolTable(drawing.getTextStyleTableId(), OdDb::kForWrite)->add(std::move(style))->objectId();
}

// ["text",style,S=…,R=…,X=…,Y=…] or [shape,file,…]: belongs to the dash before it.
bool readInsert(const OdString& part, OdDbLinetypeTableRecord::Dash& dash, OdDbDatabase& drawing) {
  if (part.size() < 2 || !part.ends_with(L']')) return false;
  const std::vector<OdString> fields = partsOf(part.substr(1, part.size() - 2));
  if (fields.size() < 2) return false;
  if (fields[0].starts_with(L'"')) {
    dash.text = fields[0].substr(1, fields[0].size() - 2);
    dash.style = textStyle(drawing, fields[1]);
  } else {
    const auto font = OdFontTable::load(fields[1]);
    const auto* shapes = castTo<OdShxFont>(static_cast<const OdRxObject*>(font.get()));
    const int number = shapes ? shapes->findShape(fields[0]) : -1;
    if (number <= 0) return false;
    dash.shapeNumber = number;
    dash.style = shapeFile(drawing, fields[1]);
  }
  for (size_t i = 2; i < fields.size(); ++i) {
    double value;
    OdString number = fields[i].mid(2);
    const bool inDegrees = number.ends_with(L'd') || number.ends_with(L'D');
    const bool inGrads = number.ends_with(L'g') || number.ends_with(L'G');
    const bool inRadians = number.ends_with(L'r') || number.ends_with(L'R');
    if (inDegrees || inGrads || inRadians) number.pop_back();
    if (fields[i].size() < 3 || fields[i][1] != L'=' || !numberFrom(number, value)) return false;
    const double angle = inRadians ? value : value * OdaPI / (inGrads ? 200 : 180);
    switch (foldCase(fields[i][0])) {
      case L'S':
        dash.scale = value;
        break;
      case L'A':  // absolute
        dash.ucsOriented = true;
        [[fallthrough]];
      case L'R':  // with the line
      case L'U':  // with the line, never upside down
        dash.rotation = angle;
        break;
      case L'X':
        dash.offset.x = value;
        break;
      case L'Y':
        dash.offset.y = value;
        break;
      default:
        return false;
    }
  }
  return true;
}
}  // namespace

std::unique_ptr<OdDbLinetypeTableRecord> makeLinetype(const LinetypeDefinition& definition, OdDbDatabase& drawing) {
  auto record = std::make_unique<OdDbLinetypeTableRecord>();
  if (record->setName(definition.name)) return nullptr;
  record->setComments(definition.description);
  std::vector<OdString> parts = partsOf(definition.pattern);
  if (parts.empty() || !equalNoCase(parts[0], L"A")) return nullptr;
  double length = 0;
  for (size_t i = 1; i < parts.size(); ++i) {
    double dash;
    const int last = record->numDashes() - 1;
    if (parts[i].starts_with(L'[')) {
      if (last < 0) return nullptr;
      auto changed = record->dashAt(last);
      if (!readInsert(parts[i], changed, drawing)) return nullptr;
      record->setDashAt(last, changed);
    } else if (numberFrom(parts[i], dash)) {
      record->setNumDashes(last + 2);
      record->setDashLengthAt(last + 1, dash);
      length += std::abs(dash);
    } else {
      return nullptr;
    }
  }
  if (record->numDashes() && !(length > 0)) return nullptr;
  record->setPatternLength(length);
  return record;
}

OdResult OdDbDatabase::loadLineTypeFile(const OdString& name, const OdString& file) {
  std::vector<LinetypeDefinition> definitions;
  const OdString path = findSupportFile(file, this);
  if (path.empty() || !readLinetypeFile(path, definitions)) return eFileNotFound;
  auto linetypes = getSymbolTable(getLinetypeTableId(), OdDb::kForWrite);
  OdResult result = eKeyNotFound;
  for (const LinetypeDefinition& definition : definitions) {
    if (name != L"*" && !equalNoCase(definition.name, name)) continue;
    if (linetypes->has(definition.name)) {
      if (result == eKeyNotFound) result = eDuplicateKey;
    } else if (auto record = makeLinetype(definition, *this)) {
      if (linetypes->add(std::move(record))) result = eOk;
    } else if (result == eKeyNotFound) {
      result = eInvalidInput;
    }
    if (name != L"*") break;
  }
  return result;
}
