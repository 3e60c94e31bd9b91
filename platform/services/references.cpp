#include "services/references.h"

#include <unordered_map>

#include "annotation/dimension_association.h"
#include "annotation/dimension_breaks.h"
#include "blocks/block_reference.h"
#include "core/failures.h"
#include "core/shown_path.h"
#include "core/translation.h"
#include "database/database.h"
#include "database/external_references.h"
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
    OdDbDatabase* file = record ? record->xrefDatabase() : nullptr;
    for (OdDbObjectId insert : file ? record->getBlockReferenceIds() : OdDbObjectIdArray()) {
      const auto reference = open<OdDbObject>(insert);
      for (OdDbObjectId id : reference ? reference->persistentReactors() : std::vector<OdDbObjectId>()) {
        const auto association = open<OdDbDimAssoc>(id);
        for (int i = 0; association && !association->isLost() && i < 4; ++i) {
          const OdDbOsnapPointRef* point = association->pointRef(i);
          if (!point || point->xrefHandles().isEmpty() || !point->xrefIntHandles().isEmpty()) continue;
          if (point->getIdPath().objectIds.last() == insert)
            points_.push_back({id, i, places(*file, point->xrefHandles())});
        }
        const auto breaks = open<OdDbBreakData>(id);
        for (size_t i = 0; breaks && i < breaks->getBreakPointRefs().size(); ++i) {
          const OdDbBreakPointRef& reference = breaks->getBreakPointRefs()[i];
          if (reference.xrefHandles().isEmpty() || reference.breakPointId().objectIds.last() != insert) continue;
          points_.push_back({id, int(i), places(*file, reference.xrefHandles())});
        }
      }
    }
  }
  void follow() {
    for (const auto& [id, index, places] : points_) {
      if (places.empty()) continue;
      if (const auto breaks = open<OdDbBreakData>(id, OdDb::kForWrite)) {
        OdDbBreakPointRef reference = breaks->getBreakPointRefs()[size_t(index)];
        reference.setBreakPointId(continued(reference.breakPointId(), places)), reference.setXrefHandles({});
        breaks->setBreakPointRef(size_t(index), reference);
        continue;
      }
      const auto association = open<OdDbDimAssoc>(id, OdDb::kForWrite);
      if (!association) continue;
      OdDbOsnapPointRef point = *association->pointRef(index);
      const OdDbFullSubentPath path = continued(point.getIdPath(), places);
      const OdDbOsnapPointRef before = point;
      const int inPlace = association->points().inPlace;
      point.setIdPath(path), point.setXrefHandles({});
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
  OdDbFullSubentPath continued(OdDbFullSubentPath path, const std::vector<size_t>& places) {
    for (size_t place : places) {
      const std::vector<OdDbObjectId>& objects = contents(blockOf(path.objectIds.last()));
      path.objectIds.append(place < objects.size() ? objects[place] : OdDbObjectId());
    }
    return path;
  }
  static OdDbObjectId blockOf(OdDbObjectId insert) {
    const auto reference = open<OdDbBlockReference>(insert);
    return reference ? reference->blockTableRecord() : OdDbObjectId();
  }
  const std::vector<OdDbObjectId>& contents(OdDbObjectId block) {
    const auto [at, isNew] = contents_.try_emplace(block);
    const auto record = isNew ? open<OdDbBlockTableRecord>(block) : Opened<OdDbBlockTableRecord>();
    if (record)
      for (OdDbObjectId id : record->newIterator()) at->second.push_back(id);
    return at->second;
  }
  std::vector<size_t> places(OdDbDatabase& file, const OdArray<OdDbHandle>& handles) {
    std::vector<size_t> places;
    OdDbObjectId block = file.getModelSpaceId();
    for (OdDbHandle handle : handles) {
      const OdDbObjectId id = file.getOdDbObjectId(handle);
      std::unordered_map<OdDbObjectId, size_t>& known = places_[block];
      if (known.empty())
        for (OdDbObjectId each : contents(block)) known.emplace(each, known.size());
      const auto at = known.find(id);
      if (at == known.end()) return {};
      places.push_back(at->second);
      block = blockOf(id);
    }
    return places;
  }

  std::vector<Point> points_;
  std::unordered_map<OdDbObjectId, std::vector<OdDbObjectId>> contents_;
  std::unordered_map<OdDbObjectId, std::unordered_map<OdDbObjectId, size_t>> places_;
};

}  // namespace

OdResult kvedXrefBind(const OdString& name, bool insertStyle, bool quiet, OdDbDatabase* drawing) {
  DimensionsOnBound dimensions(blockNamed(drawing, name));
  const OdResult result = OdDbXRefMan::bind(blockNamed(drawing, name), insertStyle);
  if (!result) dimensions.follow();
  if (result && !quiet)
    kvedRefuse(Text{8800108, L"\n\"%s\" cannot be bound%s."}, name,
               result == eFileNotFound ? L": its file is not loaded" : L"");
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

// They know what the reference shows by its handles in the other file. Where few points lie in place that file was
// written anew, and these handles are those of other objects.
static OdDbObjectIdArray dimensionsToFollow(OdDbObjectId block, bool isSameFile) {
  const auto record = open<OdDbBlockTableRecord>(block);
  if (!record || !record->xrefDatabase()) return {};
  OdDbDimAssoc::Points all;
  OdDbObjectIdArray moved;
  for (OdDbObjectId insert : record->getBlockReferenceIds()) {
    const auto reference = open<OdDbObject>(insert);
    for (OdDbObjectId id : reference ? reference->persistentReactors() : std::vector<OdDbObjectId>()) {
      const auto association = open<OdDbDimAssoc>(id);
      if (!association) continue;
      const OdDbDimAssoc::Points points = association->points();
      if (points.inPlace == points.all) association->setIsLost(false);
      if (association->isLost()) continue;
      all.all += points.all, all.inPlace += points.inPlace;
      if (points.inPlace < points.all) moved.push_back(id);
    }
  }
  if (isSameFile || 2 * all.inPlace >= all.all) return moved;
  for (OdDbObjectId id : moved) open<OdDbDimAssoc>(id)->setIsLost(true);
  return {};
}
OdDbObjectIdArray dimensionsToFollow(OdDbObjectId block) { return dimensionsToFollow(block, false); }

static OdResult reload(OdDbObjectId id, bool quiet) {
  const int64_t before = timeOfFileLoadedLast(id);
  const OdResult result = OdDbXRefMan::load(id);
  const bool isSameFile =
      before && before == timeOfFileLoadedLast(id);  // the reference was moved while it was unloaded
  const auto block = open<OdDbBlockTableRecord>(id);
  for (OdDbObjectId moved : result ? OdDbObjectIdArray() : dimensionsToFollow(id, isSameFile))
    if (const auto association = open<OdDbDimAssoc>(moved, OdDb::kForWrite)) association->followGeometry();
  for (OdDbObjectId insert : block && !result ? block->getBlockReferenceIds() : OdDbObjectIdArray()) {
    const auto reference = open<OdDbObject>(insert);
    for (OdDbObjectId follower : OdDbObjectIdArray(reference->persistentReactors()))
      if (const auto breaks = open<OdDbBreakData>(follower, OdDb::kForWrite)) breaks->followUp();
  }
  if (quiet || !block) return result;
  if (!result) {
    kvutPrintf(Text{7113048, L"\n\"%s\" loaded: %s"}, block->getName(), shownPath(oddbGetXrefActivePath(id)));
  } else {
    const wchar_t* reason = result == eFileNotFound    ? L"its file was not found"
                            : result == eSelfReference ? L"it leads back to this drawing"
                                                       : L"its file cannot be read";
    reportFailure(formatText(L"\"%s\" is not loaded, %s: %s", block->getName(), reason, shownPath(block->pathName())));
  }
  return result;
}

OdResult kvedXrefReload(const OdString& name, bool quiet, OdDbDatabase* drawing) {
  return reload(blockNamed(drawing, name), quiet);
}

OdResult kvdbReloadXrefs(OdDbDatabase*, const OdDbObjectIdArray& blocks, bool quiet) {
  OdResult first = eOk;
  for (OdDbObjectId block : blocks) {
    const OdResult result = reload(block, quiet);
    if (!first) first = result;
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
