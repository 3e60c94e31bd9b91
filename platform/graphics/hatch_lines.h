// What lies inside loops: the lines of a pattern, cut at the edges, and the area itself.
#pragma once
#include <functional>

#include "graphics/hatch_pattern.h"

// A closed loop of lines and arcs. Each edge runs from its start to that of the next one.
struct HatchLoop {
  struct Edge {
    OdGePoint2d start;
    bool isArc = false;  // center + a · cos t + b · sin t, t from `from` to `to`
    OdGePoint2d center;
    OdGeVector2d a, b;
    double from = 0, to = 0;
  };
  std::vector<Edge> edges;
  bool isText = false;  // always a hole
  int pick = 0;         // the point that it was found for, from 1
  int number = 0;       // among those of its hatch

  void addLine(OdGePoint2d start) { edges.emplace_back().start = start; }
  void addArc(OdGePoint2d start, OdGePoint2d center, OdGeVector2d a, OdGeVector2d b, double from, double to);
  void addBulge(OdGePoint2d start, OdGePoint2d end, double bulge);
  OdGePoint2dArray points(double deviation) const;  // chords within this distance
  OdGeExtents2d box() const;
  double area() const;  // positive when it runs counter-clockwise
};

enum class HatchIslands { alternate = 0, outer = 1, ignore = 2 };
// What lies within so many loops and texts.
inline bool isFilled(HatchIslands islands, int loops, int texts) {
  if (islands == HatchIslands::ignore) return loops > 0;
  return !texts && (islands == HatchIslands::outer ? loops == 1 : loops % 2 == 1);
}

struct HatchSegment {
  OdGePoint2d from, to;  // the same: a dot
};

// False when there would be more than `most` of them; what came out until then stands in the list.
bool fillWithLines(const std::vector<HatchLoop>& loops, HatchIslands islands, const std::vector<HatchFamily>& families,
                   size_t most, std::vector<HatchSegment>& lines);
// Without the loops that are there twice: what lies on both sides of them is filled alike.
std::vector<HatchLoop> withoutTwins(std::vector<HatchLoop> loops);
// Several areas were picked, perhaps one within an island of another, and each is filled up to its own islands. Leaves
// what bounds all of it by the even-odd rule.
std::vector<HatchLoop> edgesOfPickedAreas(std::vector<HatchLoop> loops);
// Polygons around the filled area, by the even-odd rule: their sides run within the deviation.
std::vector<OdGePoint2dArray> filledArea(const std::vector<HatchLoop>& loops, double deviation);
