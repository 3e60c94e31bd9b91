#include "annotation/hyperlink.h"

#include "blocks/block_reference.h"
#include "core/at_start.h"
#include "database/block_record.h"

ODRX_DEFINE_ABSTRACT(OdDbEntityHyperlinkPE, OdRxObject)

static constexpr const wchar_t* application = L"PE_URL";

static const AtStart registered([] {
  static OdDbEntityHyperlinkPE links;
  OdDbEntity::desc()->addX(OdDbEntityHyperlinkPE::desc(), &links);
  OdDbBlockTableRecord::desc()->addX(OdDbEntityHyperlinkPE::desc(), &links);
});

// Stored as extended data: the address, then in braces the description and, nested deeper, the location and flags.
static OdDbHyperlinkCollection linksOf(const OdDbObject& object) {
  OdDbHyperlinkCollection links;
  int depth = 0, texts = 0;
  for (const OdResBuf& item : object.xData(application)) {
    if (item.type == 1002) depth += item.text() == L"{" ? 1 : -1;
    if (item.type == 1000 && depth == 0) {
      links.append({item.text(), {}, {}, 0});
      texts = 0;
    }
    if (links.isEmpty() || depth == 0) continue;
    if (item.type == 1000) (texts++ ? links.last().subLocation : links.last().description) = item.text();
    if (item.type == 1071) links.last().flags = int(item.integer());
  }
  return links;
}

OdResult OdDbEntityHyperlinkPE::getHyperlinkCollection(const OdDbObject* object, OdDbHyperlinkCollection& links,
                                                       bool firstOnly, bool ignoreBlockDefinition) const {
  if (!object) return eInvalidInput;
  links = linksOf(*object);
  const auto* reference = OdDbBlockReference::cast(object);
  if (links.isEmpty() && reference && !ignoreBlockDefinition) {
    if (auto block = open<OdDbBlockTableRecord>(reference->blockTableRecord())) links = linksOf(*block);
  }
  if (firstOnly && links.size() > 1) links.resize(1);
  return eOk;
}

OdResult OdDbEntityHyperlinkPE::setHyperlinkCollection(OdDbObject* object, const OdDbHyperlinkCollection& links) const {
  if (!object) return eInvalidInput;
  OdResBufList data{{1001, application}};
  for (const OdDbHyperlink& link : links) {
    data.insert(data.end(), {{1000, link.name}, {1002, L"{"}, {1000, link.description}});
    if (!link.subLocation.empty() || link.flags) {
      data.insert(data.end(), {{1002, L"{"}, {1000, link.subLocation}, {1071, link.flags}, {1002, L"}"}});
    }
    data.push_back({1002, L"}"});
  }
  if (object->database()) registerApplication(object->database(), application);
  return object->setXData(data);
}
