#include "services/references.h"

#include <unordered_map>

#include "annotation/brought_styles.h"
#include "annotation/dimension_association.h"
#include "annotation/dimension_breaks.h"
#include "annotation/dimensions_on_references.h"
#include "annotation/nested_entity.h"
#include "blocks/block_reference.h"
#include "core/failures.h"
#include "core/shown_path.h"
#include "core/translation.h"
#include "database/database.h"
#include "database/draw_order.h"
#include "database/external_references.h"
#include "database/insertion_units.h"
#include "database/symbol_names.h"
#include "editor/refusal.h"

static OdDbDatabase* orCurrent(OdDbDatabase* drawing) { return drawing ? drawing : workingDatabase(); }

static OdDbObjectId blockNamed(OdDbDatabase* drawing, const OdString& name) {
  drawing = orCurrent(drawing);
  return drawing ? drawing->getBlockTable()->getAt(name) : OdDbObjectId();
}

static OdResult attach(OdDbDatabase* drawing, const OdString& path, const OdString& name, bool overlay,
                       OdDbObjectId& block) {
  block = {};
  drawing = orCurrent(drawing);
  if (!drawing) return eNoDatabase;
  return isValidSymbolName(name) ? attachReference(*drawing, path, name, overlay, block) : eInvalidInput;
}

OdResult kvdbAttachXref(OdDbDatabase* drawing, const OdString& path, const OdString& name, OdDbObjectId& block) {
  return attach(drawing, path, name, false, block);
}
OdResult kvdbOverlayXref(OdDbDatabase* drawing, const OdString& path, const OdString& name, OdDbObjectId& block) {
  return attach(drawing, path, name, true, block);
}

OdString kvedXrefCreateBlockname(const OdString& path) {
  const OdString plain = validSymbolName(withoutExtension(fileName(path))).left(250);
  OdString name = plain;
  const auto isOtherBlock = [&] {
    const auto block = open<OdDbBlockTableRecord>(blockNamed(nullptr, name));
    return block && !isSamePath(findReferenceFile(block->objectId()), path);
  };
  for (int i = 1; isOtherBlock(); ++i) name = formatText(L"%s%d", plain, i);
  return name;
}

namespace {

// Dimensions know what a reference shows by its handles in the other file, but what is bound by itself. Binding keeps
// the order in the blocks.
class DimensionsOnBound {
 public:
  explicit DimensionsOnBound(OdDbObjectId block) {
    const auto record = open<OdDbBlockTableRecord>(block);
    for (OdDbObjectId insert :
         record && record->xrefDatabase() ? record->getBlockReferenceIds() : OdDbObjectIdArray()) {
      const auto reference = open<OdDbObject>(insert);
      for (OdDbObjectId id : reference ? reference->persistentReactors() : std::vector<OdDbObjectId>()) {
        const auto association = open<OdDbDimAssoc>(id);
        for (int i = 0; association && !association->isLost() && i < 4; ++i) {
          const OdDbOsnapPointRef* point = association->pointRef(i);
          if (!point || point->xrefHandles().isEmpty() || !point->xrefIntHandles().isEmpty()) continue;
          if (point->getIdPath().objectIds.last() == insert)
            points_.push_back({id, i, places(insert, point->xrefHandles())});
        }
        const auto breaks = open<OdDbBreakData>(id);
        for (size_t i = 0; breaks && i < breaks->getBreakPointRefs().size(); ++i) {
          const OdDbBreakPointRef& reference = breaks->getBreakPointRefs()[i];
          if (reference.xrefHandles().isEmpty() || reference.breakPointId().objectIds.last() != insert) continue;
          points_.push_back({id, int(i), places(insert, reference.xrefHandles())});
        }
      }
    }
  }
  void follow() {
    for (const auto& [id, index, places] : points_) {
      if (places.empty()) continue;
      if (const auto breaks = open<OdDbBreakData>(id, OdDb::kForWrite)) {
        OdDbBreakPointRef reference = breaks->getBreakPointRefs()[size_t(index)];
        OdArray<OdDbHandle> handles;
        reference.setBreakPointId(continued(reference.breakPointId(), places, handles));
        reference.setXrefHandles(handles);
        breaks->setBreakPointRef(size_t(index), reference);
        continue;
      }
      const auto association = open<OdDbDimAssoc>(id, OdDb::kForWrite);
      if (!association) continue;
      OdDbOsnapPointRef point = *association->pointRef(index);
      OdArray<OdDbHandle> handles;
      const OdDbFullSubentPath path = continued(point.getIdPath(), places, handles);
      const OdDbOsnapPointRef before = point;
      const int inPlace = association->points().inPlace;
      point.setIdPath(path), point.setXrefHandles(handles);
      association->setPointRef(index, &point);
      const auto object = open<OdDbObject>(path.objectIds.last(), OdDb::kForWrite, kOpenOnLockedLayer);
      if (object && association->points().inPlace > inPlace)
        object->addPersistentReactor(id);
      else
        association->setPointRef(index, &before);  // it isn't the same object
    }
  }

 private:
  struct Point {
    OdDbObjectId association;  // or break data
    int index;
    std::vector<size_t> places;  // from the outermost block inwards; empty: it can't follow
  };
  // Below references that stay such it goes on by handles.
  OdDbFullSubentPath continued(OdDbFullSubentPath path, const std::vector<size_t>& places,
                               OdArray<OdDbHandle>& handles) {
    for (size_t place : places) {
      const std::vector<OdDbObjectId>& objects = contents(blockOf(path.objectIds.last()));
      path.objectIds.append(place < objects.size() ? objects[place] : OdDbObjectId());
    }
    splitXrefIdPath(path.objectIds, handles);
    return path;
  }
  static OdDbObjectId blockOf(OdDbObjectId insert) {
    const auto reference = open<OdDbBlockReference>(insert);
    return reference ? reference->blockTableRecord() : OdDbObjectId();
  }
  const std::vector<OdDbObjectId>& contents(OdDbObjectId block) {
    const auto [at, isNew] = contents_.try_emplace(block);
    if (isNew && block && block == block.database()->getModelSpaceId())
      return at->second = entitiesInDrawOrder(block);  // in this order a reference holds it
    const auto record = isNew ? open<OdDbBlockTableRecord>(block) : Opened<OdDbBlockTableRecord>();
    if (record)
      for (OdDbObjectId id : record->newIterator()) at->second.push_back(id);
    return at->second;
  }
  std::vector<size_t> places(OdDbObjectId insert, const OdArray<OdDbHandle>& handles) {
    std::vector<size_t> places;
    const OdDbDatabase& drawing = *insert.database();
    OdDbDatabase* file = nullptr;
    OdDbObjectId id = insert;
    for (OdDbHandle handle : handles) {
      OdDbDatabase* other = fileShownBy(id, drawing);
      const OdDbObjectId block = other ? other->getModelSpaceId() : blockOf(id);
      if (other) file = other;
      id = file->getOdDbObjectId(handle);
      std::unordered_map<OdDbObjectId, size_t>& known = places_[block];
      if (known.empty())
        for (OdDbObjectId each : contents(block)) known.emplace(each, known.size());
      const auto at = known.find(id);
      if (at == known.end()) return {};
      places.push_back(at->second);
    }
    return places;
  }

  std::vector<Point> points_;
  std::unordered_map<OdDbObjectId, std::vector<OdDbObjectId>> contents_;
  std::unordered_map<OdDbObjectId, std::unordered_map<OdDbObjectId, size_t>> places_;
};

}  // namespace

OdResult kvedXrefBind(const OdString& name, bool insertStyle, bool quiet, OdDbDatabase* drawing) {
  const OdDbObjectId id = blockNamed(drawing, name);
  DimensionsOnBound dimensions(id);
  std::optional<BroughtDimensionStyles> styles;
  if (const auto block = open<OdDbBlockTableRecord>(id); block && block->xrefDatabase()) {
    styles.emplace(*id.database(), *block->xrefDatabase());
    if (insertStyle) styles->keepNumbers(*block->xrefDatabase());
  }
  const OdResult result = OdDbXRefMan::bind(id, insertStyle);
  if (!result) dimensions.follow();
  if (!result && styles) styles->keepSizes();
  if (result && !quiet)
    kvedRefuse(Text{8800108, L"\n\"%s\" cannot be bound%s."}, name,
               result == eFileNotFound ? Text{0, L": its file is not loaded"} : L"");
  return result;
}
OdResult kvedXrefDetach(const OdString& name, bool, OdDbDatabase* drawing) {
  return OdDbXRefMan::detach(blockNamed(drawing, name));
}
void tellNotDetached(const OdString& name, OdResult why) {
  if (why == eOnLockedLayer) kvedRefuse(Text{8800109, L"\n\"%s\" cannot be detached: it is on a locked layer."}, name);
  if (why == eNotAllowedForThisEntry)
    kvedRefuse(Text{8800110, L"\n\"%s\" cannot be detached: another reference shows it."}, name);
}
OdResult kvedXrefUnload(const OdString& name, bool, OdDbDatabase* drawing) {
  return OdDbXRefMan::unload(blockNamed(drawing, name));
}

static OdResult reload(OdDbObjectId id, bool quiet) {
  const int64_t before = timeOfFileLoadedLast(id);
  const OdResult result = OdDbXRefMan::load(id);
  const auto block = open<OdDbBlockTableRecord>(id);
  const OdDbDatabase* file = block ? block->xrefDatabase() : nullptr;
  // The reference was moved while it was unloaded. Files from one archive may be equally old.
  const bool isSameFile = before && before == timeOfFileLoadedLast(id) &&
                          !(file && heldBefore(*id.database(), *file) == HeldDrawing::kOther);
  const std::vector<FollowedFile> followed = result ? std::vector<FollowedFile>() : followReferences({id}, isSameFile);
  if (!followed.empty()) followUpNow(id.database());  // the next reference that is loaded finds them in place
  if (quiet || !block) return result;
  if (!result) {
    kvutPrintf(Text{7113048, L"\n\"%s\" loaded: %s"}, block->getName(), shownPath(oddbGetXrefActivePath(id)));
    tellFollowed(followed);
  } else {
    const wchar_t* reason = result == eFileNotFound    ? Text{0, L"its file was not found"}
                            : result == eSelfReference ? Text{0, L"it leads back to this drawing"}
                                                       : Text{0, L"its file cannot be read"};
    reportFailure(
        formatText(Text{0, L"\"%s\" is not loaded, %s: %s"}, block->getName(), reason, shownPath(block->pathName())));
  }
  return result;
}

OdResult kvedXrefReload(const OdString& name, bool quiet, OdDbDatabase* drawing) {
  return reload(blockNamed(drawing, name), quiet);
}

// Nested ones are found through those around them. Who shows them is known once these are loaded.
OdResult kvdbReloadXrefs(OdDbDatabase*, const OdDbObjectIdArray& blocks, bool quiet) {
  OdResult first = eOk;
  for (OdDbObjectIdArray left = blocks; !left.isEmpty();) {
    const auto isOutermost = [&](OdDbObjectId id) {
      const auto block = open<OdDbBlockTableRecord>(id);
      return block && !block->getBlockReferenceIds().isEmpty() &&
             std::ranges::none_of(referencesAround(id), [&](OdDbObjectId outer) { return left.contains(outer); });
    };
    auto next = std::ranges::find_if(left, isOutermost);
    if (next == left.end()) next = left.begin();
    const OdResult result = reload(*next, quiet);
    if (!first) first = result;
    left.erase(next);
  }
  return first;
}

OdResult kvdbXBindXrefs(OdDbDatabase*, const OdDbObjectIdArray& symbols, bool insertStyle, bool) {
  return bindSymbols(symbols, insertStyle);
}

OdResult kvdbGetHostDwgXrefGraph(OdDbDatabase* drawing, OdDbXrefGraph& graph, bool includeGhosts) {
  return OdDbXrefGraph::getFrom(orCurrent(drawing), graph, includeGhosts);
}

bool kvdbGetXrefNeedReloadList(OdDbDatabase* drawing, OdDbObjectIdArray& blocks) {
  blocks.clear();
  drawing = orCurrent(drawing);
  if (!drawing) return false;
  for (OdDbObjectId id : drawing->getBlockTable()->newIterator()) {
    if (isOutdated(id)) blocks.push_back(id);
  }
  return true;
}
