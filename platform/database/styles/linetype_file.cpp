/*
 * Turns the text of linetype files into linetype records of a drawing, in two stages.
 * readLinetypeFile collects names, descriptions and raw patterns without judging the patterns.
 * readPattern parses a pattern only when its linetype is wanted, or when checkPattern asks for its
 * fault, so one bad definition doesn't spoil the others in its file. LinetypeFinder joins both
 * stages for lookups by name, with a queue of unread files and a store of unused definitions,
 * while loadLineTypeFile adds one or all linetypes of a given file. Both leave a linetype that is
 * already in the drawing as it is.
 */
#include "database/styles/linetype_file.h"

#include "core/find_files.h"
#include "core/short_list.h"
#include "core/text_file.h"
#include "core/translation.h"
#include "database/database.h"
#include "database/files/support_files.h"
#include "database/followed_files.h"
#include "database/styles/text_style.h"
#include "database/symbol_names.h"
#include "database/upcalls.h"
#include "graphics/font.h"

// Translates the beginning of a description like "Divide (.5x) __ . .", if it is one from the supplied linetype files.
static OdString inWords(const OdString& description) {
  // Tries ever shorter beginnings that end before a space, so the longest known one wins: the
  // whole text first, then "Divide (.5x) __ .", "Divide (.5x) __" and "Divide (.5x)". The rest
  // after the match is kept.
  for (size_t end = description.size(); end != description.npos && end > 0; end = description.rfind(L' ', end - 1)) {
    const OdString english = L"Linetype: " + description.substr(0, end), translated = LoadString(0, english.c_str());
    if (translated != english) return translated + description.substr(end);
  }
  return description;
}

// wantsPattern is true between an accepted heading and its pattern. Lines under a rejected
// heading, and further lines after a pattern, are ignored. New definitions are appended to those
// already in the vector.
bool readLinetypeFile(const OdString& path, std::vector<LinetypeDefinition>& definitions,
                      std::vector<int>* badHeadings) {
  OdString text;
  if (!readSupportFile(path, text)) return false;
  bool wantsPattern = false;
  int number = 0;
  for (OdString line : linesOf(text)) {
    ++number;
    if (line.trim().empty() || line.starts_with(L';')) continue;
    // A second heading in place of the pattern starts a new definition. The earlier one stays in
    // the list with an empty pattern, which readPattern rejects as kNotAligned.
    if (wantsPattern && !line.starts_with(L'*')) {
      definitions.back().pattern = line;
      definitions.back().line = number;
      wantsPattern = false;
    } else if (line.starts_with(L'*')) {
      // In "*GAS,Gas line" the comma is at 4, so the 3 characters from index 1 are the name.
      // Without a comma the rest of the line is the name.
      const size_t comma = std::min(line.find(L','), line.size());
      OdString name = line.substr(1, comma - 1);
      name = OdString(name.substr(0, name.find(L';'))).trim();
      const bool isFixed =  // exists in every drawing
          symbol::isByLayerName(name) || symbol::isByBlockName(name) || symbol::isContinuousName(name);
      wantsPattern = isValidSymbolName(name) && !isFixed;
      // The limit of 47 characters applies before the translation, so the stored description can
      // be longer.
      if (wantsPattern) definitions.push_back({name, inWords(line.mid(int(comma) + 1).left(47)), {}, number, path});
      if (!wantsPattern && badHeadings) badHeadings->push_back(number);
    }
  }
  if (wantsPattern) definitions.pop_back();  // a heading without a pattern at the end of the file
  return true;
}

namespace {
// Splits at commas outside brackets and quotes.
std::vector<OdString> partsOf(const OdString& text) {
  // Starts with one part, so empty text gives one empty part. Empty fields are kept too: "A,,1"
  // gives three parts, which lets the callers report the empty one.
  std::vector<OdString> parts(1);
  bool quoted = false;
  int depth = 0;
  for (wchar_t c : text) {
    if (c == L'"') quoted = !quoted;
    // Brackets in quotes are plain text, so ["a]b",Standard] stays one part.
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

// The whole text must be one finite number: the first test rejects "", the second "1.25x", and the
// last "inf" and "nan", which wcstod accepts.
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

using Fault = LinetypeFault;

// Changes the dash only after the field has passed the checks, so a fault leaves it as it was.
Fault readParameter(const OdString& field, OdDbLinetypeTableRecord::Dash& dash) {
  const size_t equals = field.find(L'=');
  if (equals == field.npos) return {Fault::kNoEquals, field.left(1)};
  const OdString key = OdString(field.substr(0, equals)).trim();
  OdString number = OdString(field.substr(equals + 1)).trim();
  if (number.empty()) return {Fault::kNoValue, field};
  if (key.empty()) return {Fault::kUnknownLetter, field};
  const wchar_t unit = foldCase(number.back());
  // The unit letter is dropped whatever the key is. Without one, angles are in degrees.
  if (unit == L'D' || unit == L'G' || unit == L'R') number.pop_back();
  double value;
  if (key.size() > 1 || !numberFrom(number, value)) return {Fault::kBadParameter, field};
  // "R=90" gives 90 * π / 180 = π/2, and "R=100g" gives 100 * π / 200, which is the same. With the
  // unit r the value is already in radians.
  const double angle = unit == L'R' ? value : value * OdaPI / (unit == L'G' ? 200 : 180);
  switch (foldCase(key[0])) {
    case L'S':
      dash.scale = value;
      break;
    case L'A':  // absolute rotation
      dash.ucsOriented = true;
      [[fallthrough]];
    case L'R':  // relative to the line
    case L'U':  // relative to the line, but never upside down
      // Also clears the flag for A and R, so the last of several rotation fields decides.
      dash.readable = foldCase(key[0]) == L'U';
      dash.rotation = angle;
      break;
    case L'X':
      dash.offset.x = value;
      break;
    case L'Y':
      dash.offset.y = value;
      break;
    default:
      return {Fault::kUnknownLetter, field};
  }
  return {};
}

// ["text",style,S=…,R=…,X=…,Y=…] or [shape,file,…], an insert at the end of the preceding dash.
Fault readInsert(const OdString& part, const OdString& file, OdDbLinetypeTableRecord::Dash& dash,
                 const OdDbDatabase& drawing, OdDbDatabase* toChange) {
  // After an unclosed quote partsOf no longer splits, so this part may contain the rest of the
  // pattern. The fault shows only the piece from the first quote to the next bracket.
  if (std::ranges::count(part, L'"') % 2) {
    const size_t quote = part.find(L'"');
    return {Fault::kNoQuote, part.substr(quote, part.find(L']', quote) - quote)};
  }
  // A bracket that is closed before the end, as in ["GAS",Standard]-.25, means that something
  // follows the insert without a comma.
  if (!part.ends_with(L']')) return {part.find(L']') == part.npos ? Fault::kNoBracket : Fault::kBadNumber, part};
  const OdString inside = OdString(part.substr(1, part.size() - 2)).trim();
  if (inside.empty()) return {Fault::kEmptyInsert, part};
  const std::vector<OdString> fields = partsOf(inside);
  for (const OdString& field : fields) {
    // Compares addresses, not contents, to tell whether the empty field is the last one.
    if (field.empty()) return {&field == &fields.back() ? Fault::kEndsInComma : Fault::kEmptyPart, part};
  }
  if (fields[0].starts_with(L'"')) {
    if (fields[0].size() < 2 || !fields[0].ends_with(L'"')) return {Fault::kNoQuote, fields[0]};
    dash.text = fields[0].substr(1, fields[0].size() - 2);
    const OdString style = fields.size() > 1 ? fields[1] : OdString();
    // The text style must already be in the drawing. Only styles for shape files are created here.
    dash.style = drawing.getSymbolTable(drawing.getTextStyleTableId())->getAt(style);
    if (dash.style.isNull()) return {Fault::kTextStyle, style};
  } else {
    // File names with commas are quoted.
    const OdString named = fields.size() > 1 ? OdString(fields[1]).trim(L"\"") : OdString();
    const OdString shapeFile = named.empty() ? OdString() : joinPath(folderOf(file), named);
    // The shapes pointer refers to the object held by font, so font must stay alive until
    // findShape is done.
    const auto font = OdFontTable::load(shapeFile);
    const auto* shapes = castTo<OdShxFont>(static_cast<const OdRxObject*>(font.get()));
    if (!shapes) return {Fault::kShapeFile, fields.size() > 1 ? fields[1] : OdString()};
    dash.shapeNumber = shapes->findShape(fields[0]);
    if (dash.shapeNumber <= 0) return {Fault::kShapeName, fields[0]};
    // Comes after the checks of file and shape, so a wrong name adds no style to the drawing.
    // Without toChange, dash.style stays unset.
    if (toChange)
      dash.style = styleOfShapes(*toChange, fontName(*toChange, named, OdFontTable::fileOf(shapeFile, toChange)));
  }
  // Fields 0 and 1 are the text or shape and its style or file; parameters follow.
  for (size_t i = 2; i < fields.size(); ++i) {
    if (Fault fault = readParameter(fields[i], dash); fault.kind) return fault;
  }
  return {};
}

// Adds text styles for shape files to `toChange`, if given.
Fault readPattern(const LinetypeDefinition& definition, OdDbLinetypeTableRecord& record, const OdDbDatabase& drawing,
                  OdDbDatabase* toChange) {
  const OdString& pattern = definition.pattern;
  const std::vector<OdString> parts = partsOf(pattern);
  if (parts.size() < 2 || !equalNoCase(parts[0], L"A")) return {Fault::kNotAligned, pattern};
  // Must precede the loop, which would report the same part as kEmptyPart.
  if (parts.back().empty()) return {Fault::kEndsInComma, pattern};
  double length = 0;
  for (size_t i = 1; i < parts.size(); ++i) {
    double dash;
    // Index of the dash added last, or -1 before the first. Inserts don't change it, so two dots
    // with an insert between them still count as consecutive.
    const int last = record.numDashes() - 1;
    if (parts[i].empty()) return {Fault::kEmptyPart, pattern};
    if (parts[i].starts_with(L'[')) {
      if (last < 0) return {Fault::kInsertFirst, parts[i]};
      auto changed = record.dashAt(last);
      if (Fault fault = readInsert(parts[i], definition.file, changed, drawing, toChange); fault.kind) return fault;
      record.setDashAt(last, changed);
      continue;
    }
    if (!numberFrom(parts[i], dash)) return {Fault::kBadNumber, parts[i]};
    if (last < 0 && dash < 0) return {Fault::kStartsWithGap, parts[i]};
    if (last >= 0 && dash == 0 && record.dashLengthAt(last) == 0) return {Fault::kTwoDots, parts[i]};
    // Index 11 is the twelfth dash, so this number would be the thirteenth.
    if (last == 11) return {Fault::kWrongCount, pattern};
    record.setNumDashes(last + 2);
    record.setDashLengthAt(last + 1, dash);
    length += std::abs(dash);
  }
  if (record.numDashes() < 2) return {Fault::kWrongCount, pattern};
  record.setPatternLength(length);
  return {};
}
}  // namespace

// Only styles marked as shape files are compared, so a text style with the same file isn't taken.
// The table is opened for writing only if none is found.
OdDbObjectId styleOfShapes(OdDbDatabase& drawing, const OdString& file) {
  const OdDbObjectId known = styleWhere(drawing, [&](const OdDbTextStyleTableRecord& style) {
    return style.isShapeFile() && isSamePath(style.fileName(), file);
  });
  if (known) return known;
  auto style = std::make_unique<OdDbTextStyleTableRecord>();
  style->setIsShapeFile(true);
  style->setFileName(file);
  return drawing.getSymbolTable(drawing.getTextStyleTableId(), OdDb::kForWrite)->add(std::move(style))->objectId();
}

// The caller owns the record and must add it to the linetype table. If the name is refused, this
// returns null before the pattern is read and leaves fault untouched.
std::unique_ptr<OdDbLinetypeTableRecord> makeLinetype(const LinetypeDefinition& definition, OdDbDatabase& drawing,
                                                      LinetypeFault* fault) {
  auto record = std::make_unique<OdDbLinetypeTableRecord>();
  if (record->setName(definition.name)) return nullptr;
  record->setComments(definition.description);
  const LinetypeFault found = readPattern(definition, *record, drawing, &drawing);
  if (fault) *fault = found;
  if (found.kind) return nullptr;
  return record;
}

// Runs the same parser on a temporary record. The null argument is what prevents new text styles.
LinetypeFault checkPattern(const LinetypeDefinition& definition, const OdDbDatabase& drawing) {
  OdDbLinetypeTableRecord record;
  return readPattern(definition, record, drawing, nullptr);
}

// The list is built backwards, because find() takes files from its end. The resulting order is:
// the usual file in the settings folders, the user's own file, the *.lin files beside source in
// the order of findFiles, and the usual file by its bare name.
LinetypeFinder::LinetypeFinder(OdDbDatabase& drawing, const OdString& source) : drawing_(drawing) {
  const OdString usual = drawing.measurement() ? L"acadiso.lin" : L"acad.lin";
  if (!source.empty()) files_ = findFiles(joinPath(folderOf(source), L"*.lin"));
  files_.push_back(usual);  // found in the drawing's folder
  std::ranges::reverse(files_);
  files_.push_back(ownLinetypeFile());
  files_.push_back(searchSettingsFolders(usual));
}

OdDbObjectId LinetypeFinder::find(const OdString& name) {
  const auto linetypes = drawing_.getSymbolTable(drawing_.getLinetypeTableId());
  // readLinetypeFile skips such names, so reading files for them would be useless.
  if (!isValidSymbolName(name)) return linetypes->getAt(name);
  // Each pass uses up a definition or a file, or returns, so the loop ends. If a definition is
  // broken, the next one with the same name gets its turn, then the remaining files.
  while (!linetypes->has(name)) {
    // lower_bound may stop at a later name, hence the comparison. Among equal names it gives the
    // one inserted first, so earlier files take precedence.
    if (const auto at = known_.lower_bound(name); at != known_.end() && equalNoCase(at->first, name)) {
      auto record = makeLinetype(at->second, drawing_);
      known_.erase(at);
      if (record) drawing_.getSymbolTable(drawing_.getLinetypeTableId(), OdDb::kForWrite)->add(std::move(record));
    } else if (!files_.empty()) {
      std::vector<LinetypeDefinition> definitions;
      // An unreadable file leaves the vector empty, and the search goes on with the next one.
      readLinetypeFile(findSupportFile(files_.back(), &drawing_), definitions);
      files_.pop_back();
      // The key is copied before the definition is moved, because a pair constructs its first
      // member first.
      for (LinetypeDefinition& definition : definitions) known_.emplace(definition.name, std::move(definition));
    } else {
      return {};
    }
  }
  return linetypes->getAt(name);
}

OdDbObjectId linetypeNamed(OdDbDatabase& drawing, const OdString& name) { return LinetypeFinder(drawing).find(name); }

void printMissingLinetypes(const std::set<OdString, LessNoCase>& names) {
  printNames(Text{0, L"\nLinetypes not found: %s"}, names);
}

// The result starts as eKeyNotFound. The first duplicate or invalid definition replaces it, and
// any success turns it into eOk for good: with "*", an existing, a broken and a new linetype give
// eDuplicateKey, no change, then eOk.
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
    // For a single name only its first definition counts, even if it is invalid, unlike in
    // LinetypeFinder::find().
    if (name != L"*") break;
  }
  return result;
}
