// Fills closed loops with hatch pattern lines or as solid areas.
#pragma once
#include <functional>

#include "graphics/hatch_pattern.h"

// A closed loop of lines and arcs. Each edge runs from its start to the start of the next edge.
struct HatchLoop {
  struct Edge {
    OdGePoint2d start;
    bool isArc = false;  // center + a · cos t + b · sin t, t from `from` to `to`
    OdGePoint2d center;
    OdGeVector2d a, b;
    double from = 0, to = 0;
  };
  std::vector<Edge> edges;
  bool isText = false;  // a text box: never filled
  int pick = 0;         // number of the picked point that it was found for, from 1
  int number = 0;       // index in its hatch

  void addLine(OdGePoint2d start) { edges.emplace_back().start = start; }
  void addArc(OdGePoint2d start, OdGePoint2d center, OdGeVector2d a, OdGeVector2d b, double from, double to);
  void addBulge(OdGePoint2d start, OdGePoint2d end, double bulge);
  OdGePoint2dArray points(double deviation) const;  // maximum distance between arcs and chords
  OdGeExtents2d box() const;
  double area() const;  // positive if counter-clockwise
};

enum class HatchIslands { alternate = 0, outer = 1, ignore = 2 };
// Whether an area is filled that is inside this number of loops and text boxes.
inline bool isFilled(HatchIslands islands, int loops, int texts) {
  if (islands == HatchIslands::ignore) return loops > 0;
  return !texts && (islands == HatchIslands::outer ? loops == 1 : loops % 2 == 1);
}

struct HatchSegment {
  OdGePoint2d from, to;  // equal points: a dot
};

// Appends the hatch lines. Returns false, with an incomplete list, if there would be more than `most`.
bool fillWithLines(const std::vector<HatchLoop>& loops, HatchIslands islands, const std::vector<HatchFamily>& families,
                   size_t most, std::vector<HatchSegment>& lines);
// Removes pairs of identical loops: both sides of them are filled alike.
std::vector<HatchLoop> withoutTwins(std::vector<HatchLoop> loops);
// For hatches created by picking several points, possibly one inside an island of another. Each area is filled up to
// its own islands. Returns the loops that bound the union by the even-odd rule.
std::vector<HatchLoop> edgesOfPickedAreas(std::vector<HatchLoop> loops);
// The filled area as polygons for the even-odd rule; `deviation` is the maximum distance between arcs and chords.
std::vector<OdGePoint2dArray> filledArea(const std::vector<HatchLoop>& loops, double deviation);
