/*
 * Collects the grips of the picked objects, draws them as small squares and lets the user drag
 * them to stretch, move, rotate, scale or mirror the objects. The list of grips isn't stored:
 * drawing, hit testing and clicks each build it anew from the session's selection. A click goes
 * through takeGrip, which updates the session's hot grips and then starts a command whose body
 * runs a GripJig. The jig previews the change on clones, and the database objects change only once
 * a point or value is accepted. Hot grips last from the click until the command ends, and custom
 * rules for an entity replace both its grips and this way of dragging.
 */
#include "editor/grips.h"

#include <unordered_set>

#include "annotation/dimension_association.h"
#include "core/translation.h"
#include "core/variables.h"
#include "editor/command_stack.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/jig.h"
#include "editor/picking.h"
#include "editor/segment_grips.h"
#include "editor/selection.h"
#include "editor/session.h"
#include "editor/views.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/ellipse.h"
#include "entities/line.h"
#include "entities/point.h"
#include "entities/scale_representations.h"
#include "geometry/plane.h"
#include "graphics/draw.h"
#include "graphics/view.h"
#include "tables/table.h"
#include "windows/message_loop.h"

namespace {

constexpr wchar_t commandName[] = L"GRIP_STRETCH";
constexpr int halfSize = 5;  // pixels
// Not owned, and null unless setCustomGrips was called. Whatever it points to must outlive its use
// here.
const CustomGrips* ownRules = nullptr;
GripsDragged whenDragged = nullptr;

// no grips for larger selections
constexpr int mostObjects = 100;

// Objects that can't be opened, lie in another space or are locked get no grips. GripJig filters
// the selection by the same three conditions, so a change to one needs a change to the other.
std::vector<Grip> gripsOf(const EditorSession& session) {
  std::vector<Grip> grips;
  if (session.pickfirst.length() > mostObjects) return grips;
  const OdDbObjectId space = lmutads::getCurrentSpaceId();
  for (const SelectedObject& object : session.pickfirst) {
    const auto entity = open<OdDbEntity>(object.id);
    if (!entity || entity->blockId() != space || lmutads::isObjLocked(object.id)) continue;
    OdGePoint3dArray points;
    // When the custom rules return true, their points replace the entity's own grips and the
    // segment middles as well.
    const bool hasOwn = ownRules && ownRules->get(*entity, points);
    if (!hasOwn) entity->getGripPoints(points);
    for (int i = 0; i < points.length(); ++i) grips.push_back({object.id, i, points[i]});
    const auto middles = hasOwn ? OdArray<OdGePoint3d>() : middlesOfSegments(*entity);
    // Middles get their index from gripOfSegment rather than their plain position, because plain
    // positions already number the ordinary grips and moveGrips receives both kinds in one list.
    for (int i = 0; i < middles.length(); ++i) grips.push_back({object.id, gripOfSegment(i), middles[i]});
  }
  return grips;
}

bool isAtGrip(const OdGePoint3d& point, const OdGePoint3d& grip) { return kvedPixelIsClosed(point, grip, halfSize); }

// Function that projects points to pixels, with the matrix computed only once.
auto placesIn(const OdGsView& view) {
  // The view is held by reference, so it must outlive the returned function. In perspective a
  // point may have no projection; callers have to handle the empty result.
  return [&view, toPixels = view.worldToDeviceMatrix()](const OdGePoint3d& point) {
    return view.isPerspective() ? view.project(point) : std::optional(toPixels * point);
  };
}

// Distance is the larger of the horizontal and vertical offsets, which matches the square shape of
// the marks. The limit is 5.5 pixels: offsets of 5 and 3 count as 5 and hit, while 6 and 0 miss.
// On a tie the earlier grip wins. The result points into the given vector, so it is valid only as
// long as that vector is unchanged.
const Grip* nearest(const std::vector<Grip>& grips, const OdGsView& view, const OdGePoint3d& cursor) {
  const auto placeOf = placesIn(view);
  const auto at = placeOf(cursor);
  const Grip* found = nullptr;
  double best = halfSize + 0.5;
  for (const Grip& grip : grips) {
    const auto shown = at ? placeOf(grip.point) : at;
    if (!shown) continue;
    const double distance = std::max(std::abs(shown->x - at->x), std::abs(shown->y - at->y));
    if (distance < best) {
      best = distance;
      found = &grip;
    }
  }
  return found;
}

// An object with its dragged grips.
struct Stretched {
  OdDbObjectId id;
  OdArray<int> grips;
  // The source keeps the state before the drag and is never modified; shown is a changed clone for
  // the preview, or null if the object stays as it is.
  std::unique_ptr<OdDbEntity> source, shown;
};

// Reference point of the drag: the centre for a circle or ellipse, whose radius is dragged, else the grip.
OdGePoint3d originOf(const std::vector<Grip>& hot, const OdGePoint3d& grip) {
  // With several hot grips there is no common centre, so a null id is opened and the clicked grip
  // is used. Elliptical arcs aren't closed and keep their grip too.
  const auto curve = open<OdDbCurve>(hot.size() == 1 ? hot[0].entity : OdDbObjectId());
  const bool isRound =
      curve && curve->isClosed() && (castTo<OdDbCircle>(curve.get()) || castTo<OdDbEllipse>(curve.get()));
  OdGePoint3dArray points;
  if (isRound) curve->getGripPoints(points);
  return isRound ? points.first() : grip;
}

// Enter switches to the next mode. All modes but the first apply to the selected objects as a whole.
enum GripMode { kStretch, kMove, kRotate, kScale, kMirror };
// Indexed by GripMode, so the order must match. The part from " <" on says what Enter does, and
// run() cuts it off while copying.
constexpr Text prompts[] = {
    {0, L"\nSpecify stretch point or [Base point/Copy/eXit] <move instead>: "},
    {0, L"\nSpecify move point or [Base point/Copy/eXit] <rotate instead>: "},
    {0, L"\nSpecify rotation angle or [Base point/Copy/eXit] <scale instead>: "},
    {0, L"\nSpecify scale factor or [Base point/Copy/eXit] <mirror instead>: "},
    {0, L"\nSpecify second point of mirror line or [Base point/Copy/eXit] <stretch instead>: "}};

// One drag from the click to its end. The base class repeatedly calls sampler for input and update
// for the preview; run() decides what happens with the result.
class GripJig final : public KvEdJig, KvEdInputPointMonitor {
 public:
  GripJig(const std::vector<Grip>& hot, const OdGePoint3d& grip)
      : origin_(originOf(hot, grip)), grip_(grip), base_(grip), to_(grip) {
    // Takes the whole selection and not only objects with hot grips, since the later modes change
    // them all. Objects without a hot grip get an empty list, by which stretching skips them.
    for (const SelectedObject& object : session().pickfirst) {
      const auto entity = open<OdDbEntity>(object.id);
      if (!entity || entity->blockId() != lmutads::getCurrentSpaceId() || lmutads::isObjLocked(object.id)) continue;
      Stretched known{object.id, {}, cloneOf(*entity), nullptr};
      for (const Grip& one : hot)
        if (one.entity == object.id) known.grips.append(one.index);
      objects_.push_back(std::move(known));
    }
    setUserInputControls(kFollowOrtho | kAcceptEnter | kAccept3dPoints | kBaseElevation | kNoLimitsCheck);
    setSpecialCursorType(kRubberBand);
    session().monitors.add(this);
  }
  ~GripJig() override {
    session().monitors.remove(this);
    atWork_ = outer_;
  }
  void run();
  static std::optional<StretchedEnd> end();

 private:
  // Draws all objects of the preview as one entity.
  class Preview final : public OdDbEntity {
   public:
    explicit Preview(const std::vector<Stretched>& objects) : objects_(objects) {}

   private:
    bool subWorldDraw(OdGiWorldDraw* draw) const override {
      for (const Stretched& object : objects_)
        if (object.shown) draw->geometry().draw(object.shown.get());
      return true;
    }
    const std::vector<Stretched>& objects_;
  };

  int sampler() override {
    if (mode_ == kRotate || mode_ == kScale) {
      double value = 0;
      const int status = mode_ == kRotate ? acquireAngle(value, base_) : acquireDist(value, base_);
      if (status != kNormal) return status;
      // Stores the new value and compares it with the previous one in a single step, so the
      // preview is rebuilt only after a real change.
      return value == std::exchange(value_, value) ? kNoChange : kNormal;
    }
    OdGePoint3d point;
    // For a circle the point is asked for relative to the centre, although the offset in change()
    // is still measured from the grip.
    const int status = acquirePoint(point, mode_ == kStretch && !hasNewBase_ ? origin_ : base_);
    if (status != kNormal) return status;
    return point == std::exchange(to_, point) ? kNoChange : kNormal;
  }
  // Each preview starts from a fresh clone of the source, so offsets don't add up: moving the
  // cursor by 3 and then on to 5 shifts the object by 5, not 8.
  bool update() override {
    for (Stretched& object : objects_) {
      object.shown = moves(object) ? cloneOf(*object.source) : nullptr;
      if (object.shown) change(*object.shown, object);
    }
    return true;
  }
  OdDbEntity* entity() const override { return &preview_; }
  // Edges of columns and rows are dragged along the border of their table, whose corners would catch them. The radius of
  // a circle or arc is dragged from its circumference, where the cursor would catch the centre.
  bool excludeFromOsnapCalculation(OdDbObjectId id) override {
    const std::array catching{OdDbTable::desc(), OdDbCircle::desc(), OdDbArc::desc(), OdDbEllipse::desc()};
    // Only objects stretched by a hot grip of their own are excluded; the rest of the selection
    // can still be snapped to.
    return mode_ == kStretch && std::ranges::count(catching, id.objectClass()) &&
           std::ranges::any_of(objects_, [&](const Stretched& one) { return one.id == id && !one.grips.isEmpty(); });
  }

  // update, apply and stretch must all use this same test, because stretch matches ids to objects
  // by counting those that pass it.
  bool moves(const Stretched& object) const { return mode_ != kStretch || !object.grips.isEmpty(); }
  OdGeMatrix3d matrix() const;
  OdResult change(OdDbEntity& entity, const Stretched& object) const {
    // While the cursor is still within the grip and nothing was typed, the offset is zero, so a
    // slightly inexact click doesn't shift anything. A typed point counts exactly, however near,
    // and so does any point after a new base was chosen.
    const OdGeVector3d offset =
        !hasNewBase_ && isAtGrip(to_, grip_) && session().typed.empty() ? OdGeVector3d() : to_ - base_;
    return mode_ == kStretch ? moveGrips(entity, object.grips, offset) : entity.transformBy(matrix());
  }
  void apply(bool copies);
  void stretch(const OdDbObjectIdArray& ids, bool areCopies);  // in the order of objects_
  bool isUnchanged() const;

  std::vector<Stretched> objects_;
  // Refers to objects_ and thus shows its current content without copying. It is mutable because
  // entity() is const but has to return a non-const pointer.
  mutable Preview preview_{objects_};
  GripMode mode_ = kStretch;
  const OdGePoint3d origin_, grip_;
  OdGePoint3d base_, to_;  // WCS
  double value_ = 0;       // angle or scale factor
  bool hasNewBase_ = false;
  static inline GripJig* atWork_ = nullptr;
  // Makes this jig the current one and remembers the one before, which the destructor puts back.
  // This way end() finds the innermost drag.
  GripJig* const outer_ = std::exchange(atWork_, this);
};

// Gives a result only while a single end of a line or arc is stretched from its original base. It
// contains the end that stays, the old and new place of the dragged end, and the radius of the
// previewed arc, or 0 for a line. A grip at neither end, such as a middle, gives nothing.
std::optional<StretchedEnd> GripJig::end() {
  if (!atWork_ || atWork_->mode_ != kStretch || atWork_->hasNewBase_ || session().hotGrips.size() != 1) return {};
  const auto moved = std::ranges::find_if(atWork_->objects_, [](const Stretched& one) { return !one.grips.isEmpty(); });
  const auto* curve = moved == atWork_->objects_.end() ? nullptr : castTo<OdDbCurve>(moved->source.get());
  OdGePoint3d start, end;
  if (!castTo<OdDbLine>(curve) && !castTo<OdDbArc>(curve)) return {};
  if (curve->getStartPoint(start) != eOk || curve->getEndPoint(end) != eOk) return {};
  const bool isStart = start.isEqualTo(atWork_->grip_);
  if (!isStart && !end.isEqualTo(atWork_->grip_)) return {};
  const auto* arc = castTo<OdDbArc>(moved->shown.get());
  return StretchedEnd{isStart ? end : start, atWork_->grip_, atWork_->to_, arc ? arc->radius() : 0};
}

// Input that defines no transformation, such as a scale factor of 0 or a mirror line of no length,
// gives the identity.
OdGeMatrix3d GripJig::matrix() const {
  const OdGeVector3d normal = ucsNormalVector();
  switch (mode_) {
    case kRotate:
      return OdGeMatrix3d::rotation(shortVariable(L"ANGDIR") ? -value_ : value_, normal, base_);
    case kScale:
      return value_ > 0 ? OdGeMatrix3d::scaling(value_, base_) : OdGeMatrix3d();
    case kMirror: {
      // The mirror plane contains the picked line and the UCS normal. With normal (0, 0, 1), base
      // at the origin and a line along X, across is (0, 1, 0), so the point (2, 3) goes to (2,
      // -3).
      const OdGeVector3d across = normal.crossProduct(to_ - base_);
      return across.isZeroLength() ? OdGeMatrix3d() : OdGeMatrix3d::mirroring(OdGePlane(base_, across.normal()));
    }
    default:
      return OdGeMatrix3d::translation(to_ - base_);
  }
}

// True if nothing would change, e.g. after a second click on the grip.
bool GripJig::isUnchanged() const {
  if (mode_ == kRotate) return value_ == 0;
  if (mode_ == kScale) return value_ == 1 || value_ <= 0;
  const bool wasClicked = session().typed.empty();
  return to_ == base_ || (wasClicked && !hasNewBase_ && isAtGrip(to_, grip_));
}

// Changes the database, or adds changed copies to it. Moving, rotating, scaling and mirroring
// treat the selection as a whole; stretching then needs a second pass over the single objects.
void GripJig::apply(bool copies) {
  OdDbObjectIdArray moved;
  for (const Stretched& object : objects_)
    if (moves(object)) moved.append(object.id);
  RxSelectSet selection{SelectionSet(moved)};
  selection.addAssocViewportToSSget();
  OdDbObjectIdArray ids = selection.ids();
  // The identity for stretching: copies are first made in place, and stretch() then moves their
  // grips.
  const OdGeMatrix3d whole = mode_ == kStretch ? OdGeMatrix3d() : matrix();
  if (copies) {  // copy all objects together, so that references between them are preserved
    const int count = selection.length();
    // The count must agree, since stretch() pairs ids with objects by position.
    if (selection.deepClone(lmutads::getCurrentSpaceId(), ids, whole) != eOk || ids.length() != count) return;
  } else if (mode_ != kStretch) {
    selection.transformBy(whole);
  }
  if (mode_ == kMirror) reattachMirrored(ids);
  if (mode_ != kStretch) return;
  stretch(ids, copies);
  if (whenDragged) whenDragged(ids);
}

void GripJig::stretch(const OdDbObjectIdArray& ids, bool areCopies) {
  UnchangedObjects unchanged;
  size_t i = 0;
  for (const Stretched& object : objects_) {
    if (!moves(object)) continue;
    // The index advances only for objects that move, as ids holds no entries for the others.
    const auto entity = open<OdDbEntity>(ids[i++], OdDb::kForWrite);
    // Stretching a text moves it only at the current annotation scale.
    std::optional<OnlyThisScale> alone;
    if (!areCopies) alone.emplace(entity.get());
    // An object that can't be opened or refuses the change is noted, and the loop goes on with the
    // rest.
    unchanged.note(entity && change(*entity, object) == eOk);
  }
}

// Enter moves on to the next mode, after the last one back to the first: (4 + 1) % 5 is 0. Once
// copying is on, Enter ends the command instead, and each accepted point adds another copy,
// measured from the unchanged sources. Exit, cancel and other results leave without applying
// anything further.
void GripJig::run() {
  for (bool copies = false;;) {
    const OdString prompt = prompts[mode_];  // ends with what Enter does
    setDispPrompt(copies ? OdString(prompt.left(int(prompt.find(L" <"))) + L": ") : prompt);
    setKeywordList(L"Base Copy eXit");
    const int status = drag();
    // Numbers follow the order of the words in the keyword list.
    enum { kBase = 1, kCopy, kExit };
    if (status == kNull && !copies) {
      mode_ = GripMode((mode_ + 1) % std::size(prompts));
      update();  // the mouse may not move for a while
    } else if (status == kBase) {
      setDispPrompt(Text{0, L"\nSpecify base point: "});
      setKeywordList({});
      if (acquirePoint(base_) == kNormal) hasNewBase_ = true;
    } else if (status == kCopy) {
      copies = true;
    } else if (status != kNormal) {
      return;
    } else {
      // Holding Ctrl while accepting a point switches copying on for the rest of the command, just
      // like the keyword.
      copies |= GetKeyState(VK_CONTROL) < 0;
      if (!isUnchanged()) apply(copies);
      if (!copies) return;
    }
  }
}

void drag(const std::vector<Grip>& hot, const OdGePoint3d& grip) {
  // Points are picked at the height of the grip.
  const double height = kvdbWcs2Ucs(grip).z;
  std::optional<TemporaryVariable> elevation;
  if (height != realVariable(L"ELEVATION")) elevation.emplace(VariableName(L"ELEVATION"), height);
  GripJig(hot, grip).run();
}

// Asks the same question as gripsOf and discards the points, so that both agree on which entities
// are custom.
bool hasOwnRules(OdDbObjectId id) {
  OdGePoint3dArray points;
  const auto entity = open<OdDbEntity>(id);
  return ownRules && entity && ownRules->get(*entity, points);
}

}  // namespace

std::optional<StretchedEnd> stretchedEnd() { return GripJig::end(); }

void setCustomGrips(const CustomGrips* rules) { ownRules = rules; }
void setGripsDragged(GripsDragged action) { whenDragged = action; }

// Recognises a drag by its command name. Drags by custom rules count too, since takeGrip starts
// both kinds under that name.
bool isDraggingGrip(const EditorSession& session) {
  return !session.running.empty() && session.running.front().name == commandName;
}

// Takes a point in UCS, while grips are in WCS. Outside the active viewport there is no grip to
// hit.
static const Grip* gripAt(const std::vector<Grip>& grips, const OdGePoint3d& ucs) {
  const OdGePoint3d point = kvdbUcs2Wcs(ucs);
  return isInActiveViewport(point) ? nearest(grips, currentGsView(), point) : nullptr;
}

bool isOnGrip(const EditorSession& session, const OdGePoint3d& point) { return gripAt(gripsOf(session), point); }

// Returns false if the click isn't meant for a grip, so that the caller can treat it otherwise.
// Without Shift, grips that were made hot before are dragged along with the clicked one.
bool takeGrip(EditorSession& session, const Answer& click) {
  const std::vector<Grip> all = gripsOf(session);
  const Grip* picked = gripAt(all, click.point);
  if (!picked) return false;
  // The grip of a point object covers it completely, so Shift+click deselects the object instead.
  if (session.shiftHeld && castTo<OdDbPoint>(open<OdDbEntity>(picked->entity).get())) return false;
  std::vector<Grip>& hot = session.hotGrips;
  // The functions passed here capture local variables by reference, so they must have finished
  // when runCommand returns. The hot grips are cleared right after that.
  const auto start = [](const std::function<void()>& drag) {
    runCommand({L"", commandName, commandName, kUsesPickSet | kRedrawCommand | kNotInHistory, drag});
  };
  if (hasOwnRules(picked->entity)) {
    hot = {*picked};
    start([&] { ownRules->drag(picked->entity, picked->index); });
    hot.clear();
    return true;
  }
  // Determined before the loop changes the list. All grips at the clicked point are then switched
  // together, so that objects meeting in a corner stay connected. Erasing before adding avoids
  // duplicates; only Shift on a hot grip leaves them removed.
  const bool wasHot = std::ranges::count(hot, *picked);
  for (const Grip& grip : all) {
    if (!grip.point.isEqualTo(picked->point) || hasOwnRules(grip.entity)) continue;
    std::erase(hot, grip);
    if (!wasHot || !session.shiftHeld) hot.push_back(grip);
  }
  if (session.shiftHeld) return true;
  start([&] { drag(hot, picked->point); });
  hot.clear();
  return true;
}

GripMarks::GripMarks(const EditorSession& session, const OdGsView& view) : session_(session), view_(view) {}

void GripMarks::draw(OdGiWorldDraw* draw, const OdGsView& view, const OdGePoint3d& at, Color color) {
  // The axes of the view in world coordinates make the square face the viewer from any direction.
  // At a pixel size of 0.2, half a side is 5 * 0.2 = 1 unit.
  const OdGeMatrix3d toWorld = view.viewingMatrix().inverse();
  const OdGeVector3d right = toWorld.column(0) * (halfSize * view.pixelSize());
  const OdGeVector3d up = toWorld.column(1) * (halfSize * view.pixelSize());
  const OdGePoint3d corners[] = {at - right - up, at + right - up, at + right + up, at - right + up};
  draw->subEntityTraits().setColor(color);
  draw->subEntityTraits().setFillType(kOdGiFillAlways);
  draw->geometry().polygon(corners);
}

// Marks appear when no command is busy or during a grip drag; other commands hide them. The
// highlight under the cursor is left out while dragging.
bool GripMarks::subWorldDraw(OdGiWorldDraw* draw) const {
  const bool isFree = !session_.isBusy(), isDragging = isDraggingGrip(session_);
  if (!isFree && !isDragging) return true;
  const std::vector<Grip> all = gripsOf(session_);
  const Grip* under = isFree && !session_.opensWindow ? nearest(all, view_, kvdbUcs2Wcs(session_.cursor)) : nullptr;
  const auto placeOf = placesIn(view_);
  // Pixels that already have a grip, since a long curve may have thousands at one place.
  std::unordered_set<int64_t> covered;
  for (const Grip& grip : all) {
    const auto at = placeOf(grip.point);
    // Besides skipping invisible grips, this rules out negative coordinates, whose sign bits would
    // spoil the combined key below.
    if (!at || at->x < 0 || at->y < 0 || at->x > view_.width() || at->y > view_.height()) continue;
    const bool isHot = std::ranges::count(session_.hotGrips, grip);
    const bool isUnder = under && grip.point.isEqualTo(under->point);
    // The key has the whole pixel column in the upper 32 bits and the row in the lower: 3.7 and
    // 2.2 become 3 and 2. Hot grips and those under the cursor are drawn even on a covered pixel,
    // or their colour could be lost behind a cold one.
    if (!isHot && !isUnder && !covered.insert(int64_t(at->x) << 32 | int64_t(at->y)).second) continue;
    GripMarks::draw(draw, view_, grip.point, isHot ? kHot : isUnder ? kUnderCursor : kCold);
  }
  return true;
}
