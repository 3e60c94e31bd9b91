// A multiline being edited: its axis, and along each element what is drawn of it.
//
//   EditedMultiline line(*mline);
//   const Place from = line.nearest(0, first), to = line.nearest(0, second);
//   line.cut(0, from, to);
//   line.store(*mline);
#pragma once
#include <optional>

#include "entities/mline.h"

// Somewhere along a multiline. An open one goes on in both directions.
struct Place {
  int segment = 0;
  OdGePoint3d point;  // on an element, or on the axis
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

  // False: too few vertices would be left, or there is one already.
  bool addVertex(const OdGePoint3d& point);
  bool deleteVertex(const OdGePoint3d& point);
  // The axis ends at the place, what lies on the other side goes away, with the caps there. The elements of the new end
  // go on without bounds until `endAt` or `endAtAxis`. Gives back how many segments went away before the kept ones.
  std::optional<int> endAxisAt(const Place& place, bool keepAfter);
  void endAt(int element, const Place& place, bool keepAfter);
  void endAtAxis(int element, bool keepAfter);

  // The crossing of an element with one of the other line that lies nearest to the two places, along the lines.
  // Nothing when they don't meet. The ends of open lines go on.
  std::optional<Crossing> crossing(int element, const Place& near, const EditedMultiline& other, int otherElement,
                                   const Place& otherNear, bool extendsOther = true) const;

 private:
  struct Span {
    double from, to;
  };
  struct Path {
    OdGePoint3dArray points;       // of each vertex
    std::vector<double> distance;  // of each vertex from the first one, and the whole length
    std::vector<Span> drawn;       // in order, none touches the next
  };
  int segments() const { return int(line_->numVertices()) - !isClosed(); }
  const Path& path(int element) const { return element == kAxis ? axis_ : elements_[size_t(element)]; }
  double length(const Path& path, int segment) const;
  void measure(Path& path, int element) const;
  void readDrawn(Path& path, int element) const;
  void writeDrawn();
  void setAxis(const OdGePoint3dArray& points, const std::vector<int>& sources);

  const std::unique_ptr<OdDbMline> line_;  // a copy
  const double same_;                      // how far apart distances of one place may be
  bool axisChanged_ = false;
  Path axis_;
  std::vector<Path> elements_;
};
