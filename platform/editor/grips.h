// Grips: the points of selected objects that can be dragged while no command runs. A click makes one hot and drags it,
// with all others in its place. With Shift it only becomes hot, and goes along with the next one.
#pragma once
#include <optional>
#include <vector>

#include "core/array.h"
#include "database/id.h"
#include "geometry/point.h"
#include "graphics/drawable.h"

class OdDbEntity;
class OdGsView;
struct Answer;
struct EditorSession;

struct Grip {
  OdDbObjectId entity;
  int index = 0;      // among those of the entity
  OdGePoint3d point;  // WCS
  bool operator==(const Grip& other) const { return entity == other.entity && index == other.index; }
};

// For objects that are dragged by rules of their own, as arrays are.
class OwnGrips {
 public:
  virtual ~OwnGrips() = default;
  virtual bool get(const OdDbEntity& entity, OdGePoint3dArray& points) const = 0;  // false: it has those of its class
  virtual void drag(OdDbObjectId entity, int index) const = 0;                     // asks where to
};
void useOwnGrips(const OwnGrips* rules);  // null: none any more

// False when there is none under the click.
bool takeGrip(EditorSession& session, const Answer& click);
bool isDraggingGrip(const EditorSession& session);

// While the end of a line or an arc is dragged: where it is, where it was, and the other one. WCS.
struct StretchedEnd {
  OdGePoint3d other, before, now;
  double radius = 0;  // that an arc gets
};
std::optional<StretchedEnd> stretchedEnd();

// As they show over the drawing.
class GripMarks final : public OdGiDrawable {
 public:
  GripMarks(const EditorSession& session, const OdGsView& view);

  enum Color { kCold = 150, kUnderCursor = 11, kHot = 12 };
  static void draw(OdGiWorldDraw* draw, const OdGsView& view, const OdGePoint3d& at, Color color);

 private:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  const EditorSession& session_;
  const OdGsView& view_;
};
