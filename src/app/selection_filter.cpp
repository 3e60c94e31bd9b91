#include "app/selection_filter.h"

#include "app/command.h"
#include "app/command_services.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "editor/document.h"

CCommandSSGetFilterReactor::CCommandSSGetFilterReactor(RxCommand* owner) : owner_(owner) {
  for (const auto& document : kvDocManagerPtr()->documents()) addSSgetFilterInputContextReactor(document.get(), this);
}

CCommandSSGetFilterReactor::~CCommandSSGetFilterReactor() {
  for (const auto& document : kvDocManagerPtr()->documents()) {
    removeSSgetFilterInputContextReactor(document.get(), this);
  }
  for (OdDbObjectId id : copiedEntities_) {
    if (auto copy = open<OdDbEntity>(id, OdDb::kForWrite)) copy->erase();
  }
}

void CCommandSSGetFilterReactor::ssgetAddFilter(const SelectionSet& current, SelectionSet& added) {
  const OdDbObjectIdArray newlySelected = added.ids();
  OdDbObjectIdArray rejected;
  SelectionSet kept;
  for (const SelectedObject& object : added) {
    if (copiedEntities_.contains(object.id) || owner_->rejectSelectedObject(object.id)) {
      rejected.append(object.id);
    } else if (!isPartOfBlock(object)) {
      kept.add(object);
    } else if (!copiedNested_[object.id].contains(object.path.last())) {
      OdDbObjectId copy = copyOfPart(object);
      if (copy)
        kept.add(copy);
      else
        kept.add(object);
    }
  }
  added = kept;
  owner_->reportRejectedObjects(current.ids(), newlySelected, rejected);
}

void CCommandSSGetFilterReactor::selectionFailed(FailedSelection method) { owner_->resetSelectionFilter(method); }

// Arrays and tables are block references too, but are selected as a whole.
bool CCommandSSGetFilterReactor::isPartOfBlock(const SelectedObject& object) {
  return object.path.length() > 1 && object.id.objectClass() == OdDbBlockReference::desc();
}

// An attribute can't exist without its block reference, so the copy is a text.
static std::unique_ptr<OdDbEntity> freeCopy(const OdDbEntity& part) {
  if (auto* attribute = castTo<OdDbAttribute>(&part)) {
    return std::make_unique<OdDbText>(static_cast<const OdDbText&>(*attribute));
  }
  return cloneOf(part);
}

OdDbObjectId CCommandSSGetFilterReactor::copyOfPart(const SelectedObject& picked) {
  auto part = open<OdDbEntity>(picked.path.last());
  if (!part) return {};
  auto copy = freeCopy(*part);
  if (copy->transformBy(picked.transform) != eOk) return {};
  OdDbObjectId id = appendEntityToCurrentSpace(std::move(copy));
  if (!id) return {};
  copiedEntities_.append(id);
  copiedNested_[picked.id].append(picked.path.last());
  return id;
}
