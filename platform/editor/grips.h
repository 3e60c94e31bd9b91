// Grips: handles of the selected objects that can be dragged while no command is running. Clicking a grip makes it hot
// and starts dragging it, together with all other grips at the same position. Shift+click only makes it hot, to be
// dragged with the next one.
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
  int index = 0;      // index of the entity's grip point
  OdGePoint3d point;  // WCS
  bool operator==(const Grip& other) const { return entity == other.entity && index == other.index; }
};

// Custom grips, for objects with their own drag behaviour such as arrays.
class CustomGrips {
 public:
  virtual ~CustomGrips() = default;
  // false: use the grips of the entity's class.
  virtual bool get(const OdDbEntity& entity, OdGePoint3dArray& points) const = 0;
  virtual void drag(OdDbObjectId entity, int index) const = 0;  // prompts for the new position
};
void setCustomGrips(const CustomGrips* rules);  // null removes them

// Called with the objects whose grips were dragged, while the object snap of the new position is still known.
using GripsDragged = void (*)(const OdDbObjectIdArray& objects);
void setGripsDragged(GripsDragged action);  // null removes it

// Handles a click on a grip. Returns false if there is no grip at that position.
bool takeGrip(EditorSession& session, const Answer& click);
bool isOnGrip(const EditorSession& session, const OdGePoint3d& point);  // UCS
bool isDraggingGrip(const EditorSession& session);

// Endpoint of a line or arc that is being dragged: its previous and current position, and the opposite end. WCS.
struct StretchedEnd {
  OdGePoint3d other, before, now;
  double radius = 0;  // new radius of an arc
};
std::optional<StretchedEnd> stretchedEnd();

// Draws the grips on top of the drawing.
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
