// Reports which contents of a drawing other programs can't read, or only in a simpler form.
#include "annotation/hatch.h"
#include "core/translation.h"
#include "database/block_record.h"
#include "database/external_references.h"
#include "database/files/drawing_writer.h"
#include "database/proxy.h"
#include "objects/older_versions.h"
#include "tables/table.h"

namespace {

// Singular and plural stand side by side because a plural can't be derived, as helix and helices
// show. The last two name what the objects turn into and are used only for those kept in a simpler
// form.
struct Kind {
  std::string_view type;  // class name or a part of it
  const wchar_t *one, *many, *becomesOne, *becomesMany;
};
// kindOf takes the first entry whose type occurs in the class name, so order matters. The last
// entry has an empty type, which occurs in any name: it must stay last, or entries after it are
// never found, and it must stay in the table because compatibilityReport uses the result for
// entities without testing it for null.
constexpr Kind entityKinds[] = {
    {"MULTILEADER", L"multileader", L"multileaders", L"texts and lines", L"texts and lines"},
    {"ACAD_TABLE", L"table", L"tables", L"texts and lines", L"texts and lines"},
    {"_DIMENSION", L"dimension", L"dimensions", L"texts and lines", L"texts and lines"},
    {"HELIX", L"helix", L"helices", L"a spline", L"splines"},
    {"MPOLYGON", L"filled polygon", L"filled polygons", L"a hatch", L"hatches"},
    {"MESH", L"mesh", L"meshes", L"faces", L"faces"},
    {"SURFACE", L"surface", L"surfaces", L"simpler shapes", L"simpler shapes"},
    {"LIGHT", L"light", L"lights", L"simpler shapes", L"simpler shapes"},
    {"3DSOLID", L"solid", L"solids", L"simpler shapes", L"simpler shapes"},
    {"REGION", L"region", L"regions", L"simpler shapes", L"simpler shapes"},
    {"ACAD_PROXY_ENTITY", L"object of another program", L"objects of other programs", L"lines", L"lines"},
    {"", L"object of a newer kind", L"objects of newer kinds", L"simpler shapes", L"simpler shapes"}};

// For objects that aren't entities. The remark is complete in itself and has no number, as one
// remark stands for however many objects of the type there are.
struct Part {
  std::string_view type;
  const wchar_t* lost;
};
constexpr Part partKinds[] = {{"CONSTRAINT", L"constraints are left out"},
                              {"ASSOCARRAY", L"associative arrays become plain objects"},
                              {"ACAD_EVALUATION", L"dynamic blocks become plain ones"},
                              {"ACSH_", L"histories of solids are left out"},
                              {"FIELD", L"fields become plain texts"},
                              {"GEODATA", L"the geographic location is left out"},
                              {"DATALINK", L"links to data are left out"}};

// That of the class that a proxy stands for.
std::string typeOf(const OdDbObject& object) {
  const ProxyHolder* proxy = ProxyHolder::of(object);
  const bool isKnown = proxy && !proxy->proxyContent().standsFor.empty();
  return utf8(isKnown ? proxy->proxyContent().standsFor : dxfNameOf(object));
}

// Classes whose names begin with AcDb don't count as foreign. A proxy without a class name doesn't
// either, as nothing tells where it comes from.
bool isOfOtherApplication(const OdDbObject& object) {
  const ProxyHolder* proxy = ProxyHolder::of(object);
  return proxy && !proxy->proxyContent().className.empty() && !proxy->proxyContent().className.starts_with(L"AcDb");
}

// Model space and the paper space block are left out, so the answer is whether any other layout
// has contents. A layout with one entity counts as empty, one with two as used.
bool hasFurtherSheets(const OdDbDatabase& drawing) {
  const auto blocks = drawing.getBlockTable();
  for (OdDbObjectId id : blocks->newIterator()) {
    const auto block = open<OdDbBlockTableRecord>(id);
    const bool isFurther = block->isLayout() && id != drawing.getModelSpaceId() && id != drawing.getPaperSpaceId();
    if (isFurther && block->entityCount() > 1) return true;  // the first is its own viewport
  }
  return false;
}

bool hasCellContent(const OdDbTable& table, bool (*isIt)(const TableContent&)) {
  for (int row = 0; row < table.numRows(); ++row)
    for (int column = 0; column < table.numColumns(); ++column)
      if (std::ranges::any_of(table.contents(row, column), isIt)) return true;
  return false;
}

bool isFormula(const TableContent& content) { return content.type == TableContent::kField; }

bool isFormatted(const TableContent& content) {
  return content.type == TableContent::kValue && content.value.format() != content.value.editText();
}

// Searches for a part of the name, not the whole: _DIMENSION is found in ARC_DIMENSION, but not in
// DIMENSION. The result points into the given table, so it stays valid only as long as that.
template <size_t count, class K>
const K* kindOf(const K (&kinds)[count], std::string_view type) {
  const auto at = std::ranges::find_if(kinds, [&](const K& kind) { return type.find(kind.type) != type.npos; });
  return at == std::end(kinds) ? nullptr : at;
}

}  // namespace

// Reports only visible objects and those used by this program. Styles and settings that newer programs add to every
// drawing don't count.
OdString compatibilityReport(const OdDbDatabase& drawing, OdDb::DwgVersion version) {
  const DwgContents contents(drawing, version);
  // Keyed by the entry's address and by whether a simpler form remains, so that one kind can be
  // counted twice: as changed and as omitted.
  std::map<std::pair<const Kind*, bool>, int> counts;  // including omitted objects
  // The key serves for sorting and for merging: a remark noted for many objects appears once.
  std::map<OdString, OdString> parts;
  const auto note = [&](const wchar_t* text) { parts[text] = text; };
  const bool hasReferences = !referencesOf(drawing).empty();
  for (OdDbObjectId id : drawing.objectIds()) {
    const auto object = open<OdDbObject>(id);
    if (!object || contents.isSame(*object) || (hasReferences && isStoredElsewhere(*object))) continue;
    const auto* entity = castTo<OdDbEntity>(object.get());
    if (!entity) {
      if (contents.holds(*object)) continue;
      const std::string type = typeOf(*object);
      if (const Part* kind = kindOf(partKinds, type))
        note(LoadString(0, kind->lost));
      else if (isOfOtherApplication(*object))
        note(Text{0, L"data of other applications are left out"});
      continue;
    }
    const DwgSupport form = contents.supportOf(*entity);
    if (form != DwgSupport::kWhole) {
      const Kind* kind = kindOf(entityKinds, utf8(dxfNameOf(*entity)));
      // If the first name leads only to the catch-all entry, the name of the object's actual class
      // gets a second try.
      if (kind->type.empty()) kind = kindOf(entityKinds, utf8(entity->isA()->dxfName()));
      ++counts[{kind, form == DwgSupport::kSimpler}];
    }
    const auto* hatch = castTo<OdDbHatch>(entity);
    if (version < OdDb::k2004 && hatch && hatch->hatchObjectType() == OdDbHatch::kGradientObject)
      note(Text{0, L"gradients become plain fills"});
    // A table that isn't kept whole is already counted as turned into texts and lines or left out,
    // so its cells aren't examined.
    const auto* table = form == DwgSupport::kWhole ? castTo<OdDbTable>(entity) : nullptr;
    if (version < OdDb::k2010 && table && hasCellContent(*table, isFormula))
      note(Text{0, L"formulas in tables become plain values"});
    if (version < OdDb::k2007 && table && hasCellContent(*table, isFormatted))
      note(Text{0, L"formatted numbers in tables become texts"});
    if (version < OdDb::k2007 && entity->materialId()) note(Text{0, L"materials are left out"});
  }
  if (version < OdDb::k2000 && !contents.isSame(*drawing.getBlockTable()) && hasFurtherSheets(drawing))
    note(Text{0, L"all sheets but one are left out"});
  for (const auto& [key, count] : counts) {
    const auto& [kind, hasForm] = key;
    const OdString name = LoadString(0, count == 1 ? kind->one : kind->many);
    const OdString simpler = LoadString(0, count == 1 ? kind->becomesOne : kind->becomesMany);
    const OdString text =
        hasForm
            ? formatText(count == 1 ? Text{0, L"%d %s becomes %s"} : Text{0, L"%d %s become %s"}, count, name, simpler)
            : formatText(count == 1 ? Text{0, L"%d %s is left out"} : Text{0, L"%d %s are left out"}, count, name);
    // The key is the untranslated plural, not the text, which begins with a number. The ending
    // keeps the two results of one kind apart: simplified tables stand under "tables", omitted
    // ones under "tables lost".
    parts[OdString(kind->many) + (hasForm ? L"" : L" lost")] = text;
  }
  OdString all;
  for (const auto& [kind, text] : parts) all += (all.empty() ? L"" : L", ") + text;
  if (const OdString lost = featuresLostInVersion(drawing, version, false, &contents); !lost.empty())
    all += (all.empty() ? L"" : L", ") + formatText(Text{0, L"these data are left out: %s"}, lost);
  return all;
}
