// Before 2018, other programs only support single-line attributes. The multiline text is stored in extended data, and
// restored unless the single line was changed.
#include "blocks/attribute.h"
#include "core/at_start.h"
#include "database/database.h"
#include "database/field_guard.h"
#include "database/files/file_filer.h"
#include "database/objects_of_class.h"
#include "database/upcalls.h"
#include "graphics/text_layout.h"
#include "graphics/text_shape.h"

namespace {

constexpr const wchar_t *application = L"ACAD", *mark = L"ATTRIBUTE_LINES";
constexpr size_t longest = 32;  // characters per chunk: each may take seven of the 255 bytes

OdString inOneLine(const OdDbMText& lines) {
  OdString text = lines.text();
  text.replace(L"\r\n", L" ");
  return text;
}

void join(OdDbObjectId id) {
  OdResBufList data;
  if (const auto text = open<OdDbText>(id)) data = text->xData(application);
  if (data.size() < 5 || data[1] != OdResBuf(1000, mark)) return;
  OdString contents;
  for (const OdResBuf& item : std::span(data).subspan(2)) {
    if (item.type == 1000) contents += item.text();
  }
  const auto text = open<OdDbText>(id, OdDb::kForWrite, kOpenOnLockedLayer);
  text->setXData({{1001, application}});
  const FieldGuard sameText(*text);
  const auto take = [&](std::unique_ptr<OdDbMText> lines) {
    lines->setContents(contents);
    lines->setWidth(std::max(data[3].real(), 0.0));
    return inOneLine(*lines) == text->textString() ? std::move(lines) : nullptr;
  };
  if (auto* attribute = castTo<OdDbAttribute>(text.get())) {
    attribute->convertIntoMTextAttribute(true);
    if (!attribute->setMTextAttribute(take(attribute->getMTextAttribute()))) return;
    attribute->convertIntoMTextAttribute(false);
  } else if (auto* definition = castTo<OdDbAttributeDefinition>(text.get())) {
    definition->convertIntoMTextAttributeDefinition(true);
    if (!definition->setMTextAttributeDefinition(take(definition->getMTextAttributeDefinition()))) return;
    definition->convertIntoMTextAttributeDefinition(false);
  }
}

void joinAll(OdDbDatabase* drawing) {
  for (const OdRxClass* type : {OdDbAttribute::desc(), OdDbAttributeDefinition::desc()}) {
    for (OdDbObjectId id : objectsOfClass(*drawing, type)) join(id);
  }
  // Later versions store both forms. The multiline text has priority.
  for (OdDbObjectId id : objectsOfClass(*drawing, OdDbAttribute::desc())) {
    if (!open<OdDbAttribute>(id)->isMTextAttribute()) continue;
    const auto attribute = open<OdDbAttribute>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    const FieldGuard sameText(*attribute);
    attribute->updateMTextAttribute();
  }
}

const AtStart isSet([] { addDefaultContents(joinAll); });

}  // namespace

LinesApart linesApart(const OdDbObject& object) {
  const auto* attribute = castTo<OdDbAttribute>(&object);
  const auto* definition = castTo<OdDbAttributeDefinition>(&object);
  const auto lines = attribute    ? attribute->getMTextAttribute()
                     : definition ? definition->getMTextAttributeDefinition()
                                  : nullptr;
  if (!lines) return {};
  OdResBufList data{{1001, application}, {1000, mark}, {1002, L"{"}, {1040, lines->width()}};
  std::wstring_view rest = lines->contents();
  for (; !rest.empty(); rest.remove_prefix(std::min(longest, rest.size()))) {
    data.emplace_back(1000, OdString(rest.substr(0, longest)));
  }
  data.emplace_back(1002, L"}");
  return {inOneLine(*lines), std::move(data)};
}
