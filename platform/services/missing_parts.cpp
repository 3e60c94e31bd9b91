#include "services/missing_parts.h"

#include "annotation/remote_text.h"
#include "core/displayed_path.h"
#include "core/path.h"
#include "core/short_list.h"
#include "core/translation.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/filer.h"
#include "database/objects_of_class.h"
#include "database/styles/linetype_record.h"
#include "database/styles/text_style.h"
#include "graphics/font.h"
#include "graphics/text_layout.h"
#include "graphics/text_style.h"
#include "images/raster_definition.h"
#include "images/underlay_definition.h"

// Returns those that the drawing uses. What `carriers` refer to doesn't count, unless they are in use themselves.
static OdDbObjectIdArray usedOf(const OdDbDatabase& drawing, OdDbObjectIdArray ids,
                                const OdDbObjectIdArray& carriers = {}) {
  OdDbObjectIdArray unused = ids;
  unused.append(carriers);
  if (!ids.isEmpty()) drawing.purge(unused);
  std::erase_if(ids, [&](OdDbObjectId id) { return unused.contains(id); });
  return ids;
}

// A linetype without its shapes looks complete, so the user wouldn't notice.
static std::set<OdString> missingShapes(const OdDbDatabase& drawing) {
  std::map<OdDbObjectId, std::set<OdString>> missingIn;  // by linetype
  for (OdDbObjectId id : open<OdDbSymbolTable>(drawing.getLinetypeTableId())->newIterator()) {
    const auto linetype = open<OdDbLinetypeTableRecord>(id);
    for (int i = 0; i < linetype->numDashes(); ++i) {
      const auto style = open<OdDbTextStyleTableRecord>(linetype->shapeStyleAt(i));
      if (style && style->isShapeFile() && !OdFontTable::load(style->fileName()))
        missingIn[id].insert(style->fileName());
    }
  }
  OdDbObjectIdArray linetypes;
  for (const auto& [id, files] : missingIn) linetypes.append(id);
  std::set<OdString> missing;
  for (OdDbObjectId id : usedOf(drawing, linetypes)) missing.merge(missingIn[id]);
  return missing;
}

static std::set<OdString> missingPictures(const OdDbDatabase& drawing) {
  const auto named = open<OdDbDictionary>(drawing.getNamedObjectsDictionaryId());
  std::map<OdDbObjectId, OdString> paths;  // by definition
  const auto note = [&](const auto& definition) {
    if (definition && definition->isLoaded() && definition->foundFile().empty())
      paths[definition->objectId()] = displayedSavedPath(definition->sourceFileName());
  };
  for (const wchar_t* key : {L"ACAD_IMAGE_DICT", pdfDefinitionsKey, dwfDefinitionsKey, dgnDefinitionsKey}) {
    const auto definitions = open<OdDbDictionary>(named->getAt(key));
    if (!definitions) continue;
    for (const auto& [_, id] : definitions->entries()) {
      note(open<OdDbRasterImageDef>(id));
      note(open<OdDbUnderlayDefinition>(id));
    }
  }
  OdDbObjectIdArray definitions;
  for (const auto& [id, path] : paths) definitions.append(id);
  std::set<OdString> missing;
  for (OdDbObjectId id : usedOf(drawing, definitions)) missing.insert(paths[id]);
  return missing;
}

static std::set<OdString> missingTexts(const OdDbDatabase& drawing) {
  std::set<OdString> missing;
  for (OdDbObjectId id : objectsOfClass(drawing, RText::desc()))
    if (const auto text = open<RText>(id); !text->isStringExpression() && !fileExists(text->file().file))
      missing.insert(displayedSavedPath(text->getStringContents()));
  return missing;
}

namespace {
class FontsWithin final : public OdDbDxfFiler {
 public:
  explicit FontsWithin(const OdDbObject& text) { text.dxfOutFields(*this); }
  void addTo(std::set<OdString>& codes) const {
    for (size_t at = 0; (at = contents_.find(L'\\', at)) != contents_.npos; at += 2) {
      const std::wstring_view code = std::wstring_view(contents_).substr(at, longestFontName);
      const size_t end = code.find(L';');
      if (foldCase(contents_[at + 1]) == L'F' && end != code.npos) codes.insert(OdString(code.substr(0, end + 1)));
    }
  }

 private:
  void writeString(int, std::wstring_view value) override { contents_ += value; }  // long texts are written in pieces
  OdString contents_;
};
}  // namespace

// Codes that select fonts within texts: "\Fromans|c0;", "\fArial|b1|i0;".
static std::set<OdString> fontCodesIn(const OdDbDatabase& drawing) {
  std::set<OdString> codes;
  for (const wchar_t* type : {L"AcDbMText", L"AcDbMLeader"})  // these include the texts of dimensions and tables
    for (OdDbObjectId id : objectsOfClass(drawing, OdRxClass::find(type)))
      FontsWithin(*open<OdDbObject>(id)).addTo(codes);
  return codes;
}

// The plain strokes mostly look like the font that they replace, so a missing built-in font isn't reported.
static std::set<OdString, LessNoCase> missingFonts(const OdDbDatabase& drawing) {
  static constexpr Text other{0, L"%s (drawn as %s)"}, strokes{0, L"plain strokes"};
  std::set<OdString, LessNoCase> missing;
  const auto isBuiltIn = [](const OdGiTextStyle& style) {
    return style.typeface.empty() && isBuiltInFont(style.fileName);
  };
  const auto note = [&](const OdGiTextStyle& style) {
    if (isBuiltIn(style) || style.getFont()) return;
    const auto font = style.getDrawnFont();
    const auto names = font ? font->getFontNames() : std::vector<OdString>();
    missing.insert(formatText(other, style.typeface.empty() ? fileName(style.fileName) : style.typeface,
                              names.empty() ? OdString(strokes) : names.front()));
  };
  // Stroke fonts and symbol fonts: with another font, the text has another meaning ("{\fSigns|c2;n}").
  OdString withinTexts;
  for (const OdString& code : fontCodesIn(drawing))
    if (code[1] == L'F' || code.find(L"|c2|") != code.npos || code.ends_with(L"|c2;")) withinTexts += code + L"x";
  if (!withinTexts.empty())
    for (const TextLayout::Run& run : layOutText({}, withinTexts).runs) note(*run.style);
  OdDbObjectIdArray styles, dimensionStyles;
  for (OdDbObjectId id : open<OdDbSymbolTable>(drawing.getTextStyleTableId())->newIterator()) {
    if (open<OdDbTextStyleTableRecord>(id)->isShapeFile()) continue;
    if (const OdGiTextStyle style = textStyleOf(id); !isBuiltIn(style) && !style.getFont()) styles.append(id);
  }
  for (OdDbObjectId id : open<OdDbSymbolTable>(drawing.getDimStyleTableId())->newIterator()) dimensionStyles.append(id);
  for (OdDbObjectId id : usedOf(drawing, styles, dimensionStyles)) note(textStyleOf(id));
  return missing;
}

MissingParts missingPartsOf(const OdDbDatabase& drawing) {
  return {missingShapes(drawing), missingPictures(drawing), missingTexts(drawing), missingFonts(drawing)};
}

void printMissingParts(const OdDbDatabase& drawing, const MissingParts& before) {
  MissingParts now = missingPartsOf(drawing);
  const auto isKnown = [](const auto& known) { return [&](const OdString& name) { return known.contains(name); }; };
  std::erase_if(now.shapes, isKnown(before.shapes));
  std::erase_if(now.pictures, isKnown(before.pictures));
  std::erase_if(now.texts, isKnown(before.texts));
  std::erase_if(now.fonts, isKnown(before.fonts));
  printMissingParts(now);
}

void printMissingParts(const MissingParts& parts) {
  for (const OdString& file : parts.shapes)
    kvutPrintf(Text{0, L"\nThe shape file \"%s\" is missing: linetypes show without its signs."}, file);
  for (const OdString& file : parts.pictures)
    kvutPrintf(Text{0, L"\nThe file of a picture or underlay is missing: %s"}, file);
  printNames(Text{0, L"\nMissing files of remote texts: %s"}, parts.texts);
  printNames(Text{0, L"\nMissing fonts: %s."}, parts.fonts);
}
