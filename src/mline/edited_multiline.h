// A multiline while it is edited: its axis, and the visible parts of each element.
//
//   EditedMultiline line(*mline);
//   const Place from = line.nearest(0, first), to = line.nearest(0, second);
//   line.cut(0, from, to);
//   line.store(*mline);
#pragma once
#include <optional>

#include "entities/mline.h"

// A position along a multiline, also on the extension of an open one.
struct Place {
  int segment = 0;
  OdGePoint3d point;  // on an element or on the axis
};

struct Crossing {
  Place here, there;
};

class EditedMultiline {
 public:
  explicit EditedMultiline(const OdDbMline& line);
  void store(OdDbMline& line);

  static constexpr int kAxis = -1;
  int elements() const { return int(elements_.size()); }
  bool isClosed() const { return line_->closedMline(); }
  int nearestElement(const OdGePoint3d& point) const;
  Place nearest(int element, const OdGePoint3d& point) const;
  Place axisEnd(bool last) const;
  double distanceAlong(int element, const Place& place) const;

  void cut(int element, const Place& from, const Place& to);
  void weld(int element, const Place& from, const Place& to);

  // Return false if too few vertices would remain, or if there is already a vertex at the point.
  bool addVertex(const OdGePoint3d& point);
  bool deleteVertex(const OdGePoint3d& point);
  // Ends the axis at the position and removes everything on the other side, including the caps. The elements at the new
  // end are unbounded until endAt() or endAtAxis() is called. Returns the number of segments removed before the
  // remaining ones.
  std::optional<int> endAxisAt(const Place& place, bool keepAfter);
  void endAt(int element, const Place& place, bool keepAfter);
  void endAtAxis(int element, bool keepAfter);

  // The intersection of an element with one of the other multiline, nearest to the two positions. nullopt if there is
  // none. Open multilines are extended beyond their ends.
  std::optional<Crossing> crossing(int element, const Place& near, const EditedMultiline& other, int otherElement,
                                   const Place& otherNear, bool extendsOther = true) const;

 private:
  struct Span {
    double from, to;
  };
  struct Path {
    OdGePoint3dArray points;       // one per vertex
    std::vector<double> distance;  // distance of each vertex from the first one, then the total length
    std::vector<Span> drawn;       // visible parts, sorted and separate
  };
  int segments() const { return int(line_->numVertices()) - !isClosed(); }
  const Path& path(int element) const { return element == kAxis ? axis_ : elements_[size_t(element)]; }
  double length(const Path& path, int segment) const;
  void measure(Path& path, int element) const;
  void readDrawn(Path& path, int element) const;
  void writeDrawn();
  void setAxis(const OdGePoint3dArray& points, const std::vector<int>& sources);

  const std::unique_ptr<OdDbMline> line_;  // a copy of the multiline
  const double same_;                      // tolerance for equal distances
  bool axisChanged_ = false;
  Path axis_;
  std::vector<Path> elements_;
};
