#include "underlay/page_names.h"

#include "controls/attach_dialog.h"
#include "core/displayed_path.h"
#include "core/path.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/external_references.h"
#include "database/followed_files.h"
#include "editor/document.h"
#include "editor/output.h"
#include "images/underlay_definition.h"

static constexpr const wchar_t* separator = L" - ";

std::vector<PageDefinition> pageDefinitions(const UnderlayKind& kind) {
  std::vector<PageDefinition> found;
  const auto definitions = open<OdDbDictionary>(curDatabase()->getDictionaryId(kind.definitions));
  if (!definitions) return found;
  for (const auto& [key, id] : definitions->entries()) {
    const auto definition = open<OdDbUnderlayDefinition>(id);
    const bool isOwn = definition && !isStoredElsewhere(*definition);
    const OdString path = isOwn ? definition->foundFile() : OdString();
    if (!path.empty()) found.push_back({key, path, id});
  }
  return found;
}

// The part of the key before the page.
static OdString fileNameIn(const OdString& key) {
  const size_t at = key.rfind(separator);
  return at == OdString::npos ? key : OdString(key.substr(0, at));
}

bool isUnderlayNameFree(const UnderlayKind& kind, const OdString& name, const OdString& path) {
  return std::ranges::none_of(pageDefinitions(kind), [&](const PageDefinition& known) {
    return equalNoCase(fileNameIn(known.key), name) && !isSamePath(known.path, path);
  });
}

OdString freeUnderlayName(const UnderlayKind& kind, const OdString& name, const OdString& path) {
  for (int i = 1;; ++i) {
    const OdString next = formatText(L"%s_%d", name, i);
    if (isUnderlayNameFree(kind, next, path)) return next;
  }
}

OdString underlayNameFor(const UnderlayKind& kind, const OdString& path, bool* isTaken) {
  OdString name = withoutExtension(fileName(path));
  std::ranges::replace(name, L'|', L'_');  // only allowed in names from external references
  for (size_t at; (at = name.find(separator)) != OdString::npos;) name.erase(at, std::wcslen(separator));
  for (size_t end = name.find_last_not_of(L' ') + 1; end < name.size(); ++end) name[end] = L'_';
  for (const PageDefinition& known : pageDefinitions(kind)) {
    const OdString own = fileNameIn(known.key);
    if (isSamePath(known.path, path) && OdString(own).lower().starts_with(OdString(name).lower())) return own;
  }
  if (isUnderlayNameFree(kind, name, path)) return name;
  if (isTaken) *isTaken = true;
  return freeUnderlayName(kind, name, path);
}

static OdDbObjectId loaded(OdDbObjectId id) {
  if (open<OdDbUnderlayDefinition>(id)->isLoaded()) return id;
  open<OdDbUnderlayDefinition>(id, OdDb::kForWrite)->load();
  kvedPostRegen(kRegenEverything);  // updates existing underlays
  return id;
}

OdDbObjectId definePage(const UnderlayKind& kind, const OdString& name, const OdString& path, const OdString& savedPath,
                        const OdString& page) {
  const auto definitions =
      open<OdDbDictionary>(curDatabase()->getDictionaryId(kind.definitions, true), OdDb::kForWrite);
  OdString key = name + separator + page;
  // The name can belong to a missing file, whose pages must not be replaced.
  for (int i = 1; definitions->has(key); ++i) {
    const auto isIt = [&](const OdDbUnderlayDefinition* known) {
      return known && known->itemName() == page && isSamePath(known->foundFile(), path);
    };
    if (isIt(definitions->getAt<OdDbUnderlayDefinition>(key, OdDb::kForRead).get()))
      return loaded(definitions->getAt(key));
    key = formatText(L"%s_%d%s%s", name, i, separator, page);
  }
  std::unique_ptr<OdRxObject> made = kind.definition->create();
  auto definition = castOwned<OdDbUnderlayDefinition>(made);
  definition->setSourceFileName(savedPath);
  definition->setActiveFileName(path);
  definition->setItemName(page);
  definition->load();
  warnIfNotFoundLater(savedPath, path);
  if (UnderlayItem item; definition->getUnderlayItem(item) && item.isDamaged)
    kvutPrintf(Text{0, L"\n%s is damaged or incomplete. Only a part of \"%s\" is shown."}, displayedPath(path), page);
  const auto added = definitions->setAt(key, std::move(definition));
  return added ? added->objectId() : OdDbObjectId();
}
