#include "hatch/boundary_parts.h"

#include <ranges>
#include <set>

#include "blocks/block_reference.h"
#include "boundary/edited_loops.h"
#include "boundary/loop_geometry.h"
#include "boundary/loop_nesting.h"
#include "database/database.h"
#include "database/external_references.h"
#include "database/follow_up.h"
#include "database/symbol_tables.h"
#include "hatch/association_recompute.h"
#include "hatch/hatch_surroundings.h"

namespace {

constexpr wchar_t application[] = L"TARN_HATCH_ALONG";
constexpr size_t mostNoted = 300;  // other programs take only so much data with one object

OdString textOf(const BoundaryPart& part) {
  OdString text = part.side > 0 ? L"+" : part.side < 0 ? L"-" : L"0";
  for (OdDbHandle handle : part.handles) text += L" " + handle.ascii();
  return text;
}
BoundaryPart partOf(const OdString& text) {
  BoundaryPart part{{}, {}, text.starts_with(L'+') ? 1 : text.starts_with(L'-') ? -1 : 0};
  const wchar_t* at = text.c_str() + (text.empty() ? 0 : 1);
  for (wchar_t* next = nullptr; const uint64_t handle = std::wcstoull(at, &next, 16); at = next)
    part.handles.append(OdDbHandle(handle));
  return part;
}

using Notes = std::vector<NotedLoop>;  // of each loop

OdResBufList stored(const Notes& notes) {
  OdResBufList data{{1001, application}, {1070, 1}};
  for (const NotedLoop& note : notes) {
    data.push_back({1071, int32_t(note.loose)}), data.push_back({1040, note.gap});
    for (const BoundaryPart& part : note.parts) {
      for (OdDbObjectId id : part.ids) data.push_back({1005, id.handle().ascii()});
      data.push_back({1000, textOf(part)});
    }
  }
  return data;
}
Notes notesOf(const OdDbHatch& hatch) {
  Notes notes;
  OdDbObjectIdArray ids;
  for (const OdResBuf& item : hatch.xData(application)) {
    if (item.type == 1071) notes.push_back({{}, int(item.integer())});
    if (notes.empty()) continue;
    if (item.type == 1040) notes.back().gap = item.real();
    if (item.type == 1005) ids.append(hatch.database()->getOdDbObjectId(OdDbHandle(item.text())));
    if (item.type != 1000) continue;
    BoundaryPart part = partOf(item.text());
    part.ids = std::exchange(ids, {});
    notes.back().parts.push_back(std::move(part));
  }
  if (int(notes.size()) != hatch.numLoops()) notes.clear();
  return notes;
}

bool showsOthers(OdDbObjectId id) { return id.objectClass() == OdDbBlockReference::desc(); }
bool liesInOthers(const HatchLoopInfo& loop) { return std::ranges::any_of(loop.boundaryIds, showsOthers); }

struct Found {
  std::vector<ShownPart> shown;
  bool isHidden = false;    // a file is missing or unloaded
  bool isRepeated = false;  // drawn anew, as it seems in the same order
  size_t gone = 0;
};
Found find(const std::vector<BoundaryPart>& parts, const OdDbDatabase& drawing, PartsAt when = PartsAt::kNow) {
  Found found;
  // Then others have the handles that are known.
  const auto isOther = [&](const OdDbDatabase* file) { return heldBefore(drawing, *file) == HeldDrawing::kOther; };
  for (const BoundaryPart& part : parts) {
    found.shown.push_back({&part, nestedObject(part.ids, part.handles), when});
    const NestedObject& object = found.shown.back().at;
    found.isHidden |= object.isFileMissing;
    found.isRepeated |= std::ranges::any_of(
        object.files, [&](const OdDbDatabase* file) { return heldBefore(drawing, *file) == HeldDrawing::kRepeated; });
    found.gone += !object.id || std::ranges::any_of(object.files, isOther);
  }
  return found;
}

// What can't be told again has no parts.
struct AllNotes {
  Notes ofLoops;
  bool areInReferences = false;
  size_t count = 0;
};
AllNotes takeNotes(const OdDbHatch& hatch, const OdDbDatabase& drawing, PartsAt when) {
  AllNotes notes{Notes(size_t(hatch.numLoops()))};
  std::optional<HatchSurroundings> contents;
  for (int i = 0; i < hatch.numLoops(); ++i) {
    const auto loop = hatchLoopToInfo(hatch, i);
    if (when == PartsAt::kNow && !liesInOthers(*loop)) continue;
    if (!contents) contents.emplace(hatch, when);
    HatchLoopInfo::Curves curves = loopEdgeCurves(*loop, hatch.normal());
    const bool isText = loop->loopType & OdDbHatch::kTextbox;
    NotedLoop& note = notes.ofLoops[size_t(i)];
    note = isText ? contents->textWith(curves) : contents->along(inOrder(std::move(curves)));
    for (const BoundaryPart& part : note.parts) notes.areInReferences |= !part.handles.isEmpty();
    notes.count += note.parts.size() + 1;
    if (isText) continue;
    const LaidLoop laid = loopAlong(find(note.parts, drawing, when).shown, *loop, note.gap, hatch.normal());
    const bool isSame = laid.loop && isSameOutline(*laid.loop, *loop, hatch.normal());
    if (!isSame) note.parts.clear();
    for (size_t k = 0; k < note.parts.size(); ++k) note.parts[k].side = laid.sides[k];
  }
  return notes;
}

bool isHidden(const OdDbHatch& hatch) {
  return std::ranges::any_of(notesOf(hatch),
                             [&](const NotedLoop& note) { return find(note.parts, *hatch.database()).isHidden; });
}

}  // namespace

static OdDbObjectIdArray idsIn(const Notes& notes) {
  OdDbObjectIdArray ids;
  for (const NotedLoop& note : notes)
    for (const BoundaryPart& part : note.parts) ids.append(part.ids);
  return ids;
}

static bool liesInReference(const OdDbHatch& hatch) {
  OdDbObjectIdArray boundaries;
  hatch.getAssocObjIds(boundaries);
  return std::ranges::any_of(boundaries, [](OdDbObjectId id) {
    const auto insert = open<OdDbBlockReference>(id);
    const auto block = insert ? open<OdDbBlockTableRecord>(insert->blockTableRecord()) : Opened<OdDbBlockTableRecord>();
    return block && block->isFromExternalReference();
  });
}

OdDbObjectIdArray noteParts(OdDbHatch& hatch, bool alsoInBlocks) {
  if (isHidden(hatch)) return idsIn(notesOf(hatch));  // what is known may be right again
  AllNotes notes;
  const bool areTooMany = !alsoInBlocks && size_t(hatch.numLoops()) > mostNoted;
  if (areTooMany) notes.areInReferences = liesInReference(hatch);
  if (!areTooMany) notes = takeNotes(hatch, *hatch.database(), PartsAt::kNow);
  if (!alsoInBlocks && notes.count > mostNoted) notes.ofLoops.clear();
  const OdResBufList old = hatch.xData(application);
  const OdResBufList data = alsoInBlocks || notes.areInReferences ? stored(notes.ofLoops) : OdResBufList();
  const OdDbObjectIdArray ids = idsIn(notes.ofLoops);
  if (data == old) return ids;
  registerApplication(hatch.database(), application);
  hatch.setXData(data.empty() ? OdResBufList{{1001, application}} : data);
  return ids;
}

namespace {

class Follow {
 public:
  Follow(OdDbHatch& hatch, const OdDbHatch& before, Notes notes, bool isNoted, const HeirsOfParts& heirs)
      : hatch_(hatch),
        before_(before),
        normal_(hatch.normal()),
        notes_(std::move(notes)),
        isNoted_(isNoted),
        hasHeirs_(!heirs.ids.empty()),
        heirsAre_(heirs.are),
        haveMovedAlike_(heirs.haveMovedAlike),
        isGuessed_(hasHeirs_) {
    notes_.resize(size_t(before.numLoops()));
    for (NotedLoop& note : notes_) {
      for (BoundaryPart& part : note.parts) {
        for (OdDbObjectId& id : part.ids)
          if (const auto heir = heirs.ids.find(id); heir != heirs.ids.end()) id = heir->second;
      }
    }
  }

  FollowedParts run() {
    for (int i = 0; i < before_.numLoops(); ++i) {
      const Fate fate = look(hatchLoopToInfo(before_, i), notes_[size_t(i)]);
      if (fate == Fate::kHidden) return FollowedParts::kStay;
      if (fate == Fate::kLost) return FollowedParts::kLost;
      isChanged_ |= fate == Fate::kChanged;
    }
    if (!isChanged_ && hatch_.hasSameLoopsAs(before_)) return FollowedParts::kStay;
    if (hasHeirs_) missStrays();
    if (!isAsPicked()) return FollowedParts::kLost;
    if (areTextsMissed_) findTexts();
    return isWritten() ? FollowedParts::kFollow : FollowedParts::kLost;
  }

 private:
  enum class Fate { kSame, kChanged, kLost, kHidden };

  Fate keep(std::unique_ptr<HatchLoopInfo> loop, Fate fate = Fate::kSame) {
    if (fate == Fate::kChanged) changed_.insert(loop.get());
    loops_.push_back(std::move(loop));
    return fate;
  }

  Fate look(std::unique_ptr<HatchLoopInfo> old, const NotedLoop& note) {
    if (note.parts.empty() && !liesInOthers(*old)) return keep(std::move(old));
    const Found found = find(note.parts, *hatch_.database());
    if (found.isHidden) return Fate::kHidden;
    if (old->loopType & OdDbHatch::kTextbox) return lookAtText(std::move(old), found);
    if (!note.parts.empty() && !found.gone) {
      LaidLoop laid = loopAlong(found.shown, *old, note.gap, normal_);
      if (!laid.loop) laid.loop = closedByOthers(*old, note.parts);
      if (!laid.loop) return Fate::kLost;
      // Which object of a redefined block is the same one is partly guessed.
      const bool isIsland = !(old->loopType & OdDbHatch::kExternal);
      if (hasHeirs_ && heirsAre_ != HeirsAre::kKnown && !isAkin(*laid.loop, *old))
        laid.loop = heirsAre_ == HeirsAre::kNew ? drawnAnew(*old) : nullptr;
      if (!laid.loop) return isIsland ? miss(std::move(old)) : Fate::kLost;
      if (isSameOutline(*laid.loop, *old, normal_)) return keep(std::move(old));
      if (!isIsland) {
        const bool isDoubted = found.isRepeated || (hasHeirs_ && heirsAre_ == HeirsAre::kGuessed);
        const bool isOther = !isAkin(*laid.loop, *old, isDoubted);
        if (isDoubted && (isOther || isStillThere(*old))) return Fate::kLost;
        isGuessed_ |= isDoubted || isOther;
      }
      return keep(std::move(laid.loop), Fate::kChanged);
    }
    // Other objects may lie in their places.
    const NotedLoop now = contents().along(inOrder(loopEdgeCurves(*old, normal_)));
    const bool isThere = now.loose <= note.loose;
    if (note.parts.empty()) {
      const bool mayBe = isThere || (!isNoted_ && !contents_->haveLeft(inOrder(loopEdgeCurves(*old, normal_))));
      return mayBe ? keep(std::move(old)) : Fate::kLost;
    }
    const LaidLoop laid = loopAlong(find(now.parts, *hatch_.database()).shown, *old, note.gap, normal_);
    if (isThere && laid.loop && isSameOutline(*laid.loop, *old, normal_)) return keep(std::move(old));
    if (found.gone < note.parts.size()) return Fate::kLost;
    const bool isIsland = !(old->loopType & OdDbHatch::kExternal);
    const bool isInBlock = std::ranges::all_of(note.parts, [](const auto& part) { return part.handles.isEmpty(); });
    auto anew = isIsland || isInBlock ? drawnAnew(*old) : nullptr;
    if (anew) return keep(std::move(anew), Fate::kChanged);
    if (!isIsland) return Fate::kLost;
    const bool mayBe = std::ranges::any_of(note.parts, [&](const auto& part) { return mayBeElsewhere(part); });
    return mayBe ? miss(std::move(old)) : Fate::kChanged;
  }

  Fate miss(std::unique_ptr<HatchLoopInfo> island) {
    missed_.push_back(std::move(island));
    return Fate::kChanged;
  }

  // Of objects that are much alike, each may have been taken for the one in another room.
  void missStrays() {
    const auto isArea = [](const auto& loop) {
      return (loop->loopType & (OdDbHatch::kExternal | OdDbHatch::kTextbox)) == OdDbHatch::kExternal;
    };
    const auto isStray = [&](const auto& loop) {
      return changed_.contains(loop.get()) && !isArea(loop) && !(loop->loopType & OdDbHatch::kTextbox) &&
             std::ranges::none_of(
                 loops_, [&](const auto& other) { return isArea(other) && reachesInto(*loop, *other, normal_); });
    };
    const auto strays = std::ranges::stable_partition(loops_, std::not_fn(isStray));
    std::ranges::move(strays, std::back_inserter(missed_));
    loops_.erase(strays.begin(), strays.end());
  }

  // What is gone from a file that was written anew, or from a block in it that now shows something else, may still lie
  // there as another object.
  bool mayBeElsewhere(const BoundaryPart& part) const {
    if (part.handles.isEmpty()) return true;
    const auto isOther = [&](const OdDbDatabase* file) {
      return heldBefore(*hatch_.database(), *file) != HeldDrawing::kSame;
    };
    OdArray<OdDbHandle> around = part.handles;
    around.removeAt(around.size() - 1);
    const NestedObject container = nestedObject(part.ids, around);
    if (std::ranges::any_of(nestedObject(part.ids, part.handles).files, isOther)) return true;
    const auto insert = open<OdDbBlockReference>(container.id);
    const auto block = insert ? open<OdDbBlockTableRecord>(insert->blockTableRecord()) : Opened<OdDbBlockTableRecord>();
    return block && !block->isFromExternalReference();
  }

  // False: an area that was partly guessed isn't what would be picked there now, or it can't be told which islands are
  // those that were there.
  bool isAsPicked() {
    if (!isGuessed_ && missed_.empty()) return true;
    OdGeBoundBlock2d box;
    std::vector<const HatchLoopInfo*> areas;
    for (const auto& loop : loops_) {
      constexpr int kinds = OdDbHatch::kExternal | OdDbHatch::kDerived | OdDbHatch::kTextbox;
      if ((loop->loopType & kinds) != (OdDbHatch::kExternal | OdDbHatch::kDerived)) continue;
      areas.push_back(loop.get());
      box.addExt(curvesBoundBlock(loopEdgeCurves(*loop, normal_)));
    }
    if (areas.empty()) return true;
    HatchSurroundings surroundings(hatch_, box);
    std::vector<OdGeBoundBlock2d> boxes;
    for (const auto& loop : loops_) boxes.push_back(curvesBoundBlock(loopEdgeCurves(*loop, normal_)));
    HatchLoopList found;
    for (const HatchLoopInfo* area : areas) {
      const auto point = pointWithin(inOrder(loopEdgeCurves(*area, normal_)));
      auto cell = point ? surroundings.around(*point) : std::nullopt;
      if (!cell) return false;
      const auto outline = replacingLoop(*area, std::move(cell->outline.edges));
      if (isGuessed_ && changed_.contains(area) && !isSameOutline(*outline, *area, normal_)) return false;
      for (OdGeHatchLoop& island : cell->islands) {
        if (missed_.empty()) break;
        const OdGeBoundBlock2d own = curvesBoundBlock(island.edges);
        auto loop = replacingLoop(*missed_[0], std::move(island.edges));
        loop->seedPoint = area->seedPoint;
        bool isKnown = false;
        for (size_t i = 0; i < loops_.size() && !isKnown; ++i)
          isKnown = !own.isDisjoint(boxes[i]) && isSameOutline(*loop, *loops_[i], normal_);
        if (!isKnown) found.push_back(std::move(loop));
      }
    }
    if (!found.empty() && found.size() != missed_.size()) return false;
    std::ranges::move(found, std::back_inserter(loops_));
    return true;
  }

  HatchSurroundings& contents() {
    if (!contents_) contents_.emplace(hatch_);
    return *contents_;
  }
  bool isStillThere(const HatchLoopInfo& old) {
    return contents().along(inOrder(loopEdgeCurves(old, normal_))).loose == 0;
  }

  // A wall may have got a door: then new objects close the room. One that is open runs along both sides of a wall, or
  // has become much larger.
  std::unique_ptr<HatchLoopInfo> closedByOthers(const HatchLoopInfo& old,
                                                const std::vector<BoundaryPart>& parts) const {
    constexpr int picked = OdDbHatch::kExternal | OdDbHatch::kDerived;
    if ((old.loopType & picked) != picked) return nullptr;
    constexpr double margin = 0.2, mostChanged = 0.2;
    auto cell = HatchSurroundings(hatch_, PartsAt::kNow, margin).around(old.seedPoint);
    if (!cell) return nullptr;
    auto& [loop, along, islands] = *cell;
    const auto areaOf = [](const HatchLoopInfo::Curves& edges) {
      double area = 0;
      for (const auto& edge : edges) area += edge->sweptArea({});
      return std::abs(area);
    };
    const double before = areaOf(inOrder(loopEdgeCurves(old, normal_)).edges);
    if (std::abs(areaOf(loop.edges) - before) > mostChanged * before) return nullptr;
    for (const BoundaryPart& part : parts) {
      const ShownPart shown{&part, nestedObject(part.ids, part.handles), PartsAt::kNow};
      std::set<int> sides;
      for (size_t i = 0; i < along.size(); ++i) {
        if (along[i].ids != part.ids || along[i].handles != part.handles) continue;
        visitPart(shown.at.id, shown.when, [&](const OdDbEntity& entity) {
          sides.insert(sideOf(entity, shown.toWorld(), *loop.edges[i], normal_));
        });
      }
      if (sides.size() != 1) return nullptr;
    }
    return replacingLoop(old, std::move(loop.edges));
  }

  // It has stayed in part, or gone elsewhere as it was. Where that is doubted, most must have stayed.
  bool isAkin(const HatchLoopInfo& now, const HatchLoopInfo& old, bool isDoubted = false) const {
    const OdGeBoundBlock2d a = curvesBoundBlock(loopEdgeCurves(now, normal_)),
                           b = curvesBoundBlock(loopEdgeCurves(old, normal_));
    const double largest = std::max(overlapOf(a, a), overlapOf(b, b));
    const bool isAsLarge = (a.maxPoint - a.minPoint).isEqualTo(b.maxPoint - b.minPoint, OdGeTol(1e-6));
    double distance = 0;
    const bool holdsPoint =
        old.loopType & OdDbHatch::kExternal &&
        booleanLoopFromLoop(now, normal_).pointLocation(old.seedPoint, distance) == OdGeLocation::inside;
    const bool hasStayed = 2 * overlapOf(a, b) >= largest;
    if (isDoubted) return isAsLarge || (holdsPoint && hasStayed);
    return isAsLarge || holdsPoint || hasStayed || shareEdges(now, old, normal_);
  }

  // Nothing is left of what was there: another column, or a whole block, may have taken its place in about the same
  // size.
  std::unique_ptr<HatchLoopInfo> drawnAnew(const HatchLoopInfo& old) const {
    if (haveMovedAlike_) return nullptr;
    const bool isIsland = !(old.loopType & OdDbHatch::kExternal);
    const OdGeBoundBlock2d before = curvesBoundBlock(loopEdgeCurves(old, normal_));
    const OdGePoint2d middle = lerp(before.minPoint, before.maxPoint, 0.5);
    constexpr double margin = 1;
    auto cell = HatchSurroundings(hatch_, PartsAt::kNow, margin).around(isIsland ? middle : old.seedPoint);
    if (!cell) return nullptr;
    const OdGeBoundBlock2d now = curvesBoundBlock(cell->outline.edges);
    if (2 * overlapOf(before, now) < std::max(overlapOf(before, before), overlapOf(now, now))) return nullptr;
    return replacingLoop(old, std::move(cell->outline.edges));
  }

  Fate lookAtText(std::unique_ptr<HatchLoopInfo> old, const Found& found) {
    if (found.shown.empty()) return keep(std::move(old));
    HatchLoopList boxes = found.gone ? HatchLoopList() : textBoxesOf(found.shown[0], normal_);
    const bool isDoubted = found.isRepeated || (hasHeirs_ && !haveMovedAlike_);
    if (boxes.empty() || isDoubted) {
      const bool isThere = !contents().textWith(loopEdgeCurves(*old, normal_)).parts.empty();
      if (isThere) return keep(std::move(old));
      areTextsMissed_ |= isDoubted || mayBeElsewhere(*found.shown[0].part);
      return Fate::kChanged;
    }
    // Each line of a long one has its own.
    const OdGeBoundBlock2d before = curvesBoundBlock(loopEdgeCurves(*old, normal_));
    const auto distance = [&](const std::unique_ptr<HatchLoopInfo>& box) {
      return curvesBoundBlock(loopEdgeCurves(*box, normal_)).minPoint.distanceTo(before.minPoint);
    };
    std::unique_ptr<HatchLoopInfo>& box = *std::ranges::min_element(boxes, {}, distance);
    if (isSameOutline(*box, *old, normal_)) return keep(std::move(old));
    box->text->id = old->boundaryIds.first(), box->boundaryIds = old->boundaryIds;
    return keep(std::move(box), Fate::kChanged);
  }

  // Whatever is written now in what is filled.
  void findTexts() {
    const auto boxOf = [&](const auto& loop) { return curvesBoundBlock(loopEdgeCurves(*loop, normal_)); };
    std::vector<std::pair<const HatchLoopInfo*, OdGeBoundBlock2d>> known;
    OdGeBoundBlock2d all;
    for (const auto& loop : loops_) all.addExt(known.emplace_back(loop.get(), boxOf(loop)).second);
    for (auto& text : HatchSurroundings(hatch_, all).takeTexts()) {
      const OdGeBoundBlock2d box = boxOf(text);
      bool isInArea = false, isLeft = false;
      for (const auto& [loop, around] : known) {
        if (isLeft || box.isDisjoint(around)) continue;
        if (loop->loopType & OdDbHatch::kTextbox)
          isLeft = isSameOutline(*text, *loop, normal_);
        else if (reachesInto(*text, *loop, normal_))
          (loop->loopType & OdDbHatch::kExternal ? isInArea : isLeft) = true;
      }
      if (isInArea && !isLeft) loops_.push_back(std::move(text));
    }
  }

  // False: what the hatch left free would have to be cut.
  bool isWritten() {
    std::set<const HatchLoopInfo*> outer;
    for (const auto& loop : loops_)
      if ((loop->loopType & (OdDbHatch::kExternal | OdDbHatch::kTextbox)) == OdDbHatch::kExternal)
        outer.insert(loop.get());
    std::vector<HatchLoopInfo*> all, sorted;
    for (const auto& loop : loops_) all.push_back(loop.get());
    HatchLoopSorter sorter(normal_, all);
    sorter.sort();
    if (!sorter.getAllLoops(sorted)) return false;
    const auto hasLeft = [&](const HatchLoopInfo* loop) {
      return loop->loopType & OdDbHatch::kExternal && !outer.contains(loop);
    };
    const auto isAtEdge = [&](const HatchLoopInfo* loop) {
      return hasLeft(loop) &&
             std::ranges::any_of(outer, [&](const HatchLoopInfo* area) { return reachesInto(*loop, *area, normal_); });
    };
    std::erase_if(sorted, [&](const HatchLoopInfo* loop) { return hasLeft(loop) && !isAtEdge(loop); });
    const auto isText = [](const HatchLoopInfo* loop) { return (loop->loopType & OdDbHatch::kTextbox) != 0; };
    if (std::ranges::any_of(sorted, [&](const HatchLoopInfo* loop) { return !isText(loop) && isAtEdge(loop); }))
      return false;
    settlePoints(outer);
    removeAllHatchLoops(hatch_);
    for (const HatchLoopInfo* loop : sorted) appendLoopToHatch(*loop, hatch_);
    return true;
  }

  // The picked point stays where it can; islands have that of the loop around them.
  void settlePoints(const std::set<const HatchLoopInfo*>& outer) {
    for (auto& loop : loops_) {
      if (!outer.contains(loop.get())) continue;
      const OdGePoint2d before = loop->seedPoint;
      HatchLoopEntry entry;
      entry.loop = std::move(loop);
      const bool isNew = entry.ensureSeedPoint();
      loop = std::move(entry.loop);
      for (auto& other : loops_)
        if (isNew && !outer.contains(other.get()) && other->seedPoint == before) other->seedPoint = loop->seedPoint;
    }
  }

  OdDbHatch& hatch_;
  const OdDbHatch& before_;
  const OdGeVector3d normal_;
  Notes notes_;
  const bool isNoted_, hasHeirs_;
  const HeirsAre heirsAre_;
  const bool haveMovedAlike_;
  bool isChanged_ = false, isGuessed_, areTextsMissed_ = false;
  HatchLoopList loops_, missed_;  // islands that may have gone elsewhere
  std::set<const HatchLoopInfo*> changed_;
  std::optional<HatchSurroundings> contents_;
};

}  // namespace

// One made of selected objects fills whatever they form now.
static bool isRebuilt(OdDbHatch& hatch) {
  OdDbObjectIdArray boundaries;
  hatch.getAssocObjIds(boundaries);
  for (int i = 0; i < hatch.numLoops(); ++i)
    if (hatch.loopTypeAt(i) & OdDbHatch::kDerived) return false;
  return HatchAssocRecompute(hatch, boundaries).run();
}

FollowedParts followParts(OdDbHatch& hatch, const HeirsOfParts& heirs) {
  const bool isNoted = !hatch.xData(application).empty();
  FollowedParts followed = Follow(hatch, hatch, notesOf(hatch), isNoted, heirs).run();
  if (followed == FollowedParts::kLost && isRebuilt(hatch)) followed = FollowedParts::kFollow;
  const bool isForOnce = !heirs.ids.empty() || followed == FollowedParts::kLost;
  if (isForOnce && isNoted) hatch.setXData({{1001, application}});
  return followed;
}

std::optional<FollowedParts> followMovedParts(OdDbHatch& hatch) {
  OdDbObjectIdArray boundaries;
  hatch.getAssocObjIds(boundaries);
  if (std::ranges::none_of(boundaries, showsOthers) || std::ranges::any_of(boundaries, &OdDbObjectId::isErased))
    return {};
  if (isHidden(hatch)) return FollowedParts::kStay;  // it follows when the file is there again
  const auto* before = castTo<OdDbHatch>(objectBeforeCommand(hatch.objectId()));
  if (!before) before = &hatch;
  if (before->normal() != hatch.normal()) return {};
  const AllNotes notes = takeNotes(*before, *hatch.database(), PartsAt::kBeforeCommand);
  for (int i = 0; i < before->numLoops(); ++i)
    if (notes.ofLoops[size_t(i)].parts.empty()) return {};
  return Follow(hatch, *before, notes.ofLoops, true, {}).run();
}
