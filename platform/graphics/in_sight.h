// What clips and covers leave to be seen of a page: nobody shall find the rest in its file.
#pragma once
#include <array>
#include <optional>
#include <span>

#include "geometry/edge_tree.h"
#include "geometry/outlines.h"
#include "graphics/pixel_run.h"
#include "graphics/pixels.h"

struct Cut {
  std::vector<OdGePoint2dArray> loops;
  bool isInverted;
  OdGeExtents2d room{};                       // beyond it nothing shows, nor through the cuts around this one
  bool isBox = false;                         // a level one
  std::shared_ptr<const Outlines> crowded{};  // the same loops, where they have many corners

  bool shows(const OdGePoint2d& point) const;
  std::optional<bool> shows(const OdGePoint2dArray& area) const;  // none: a part of it
  SegmentParts shownParts(const OdGePoint2d& from, const OdGePoint2d& to) const;
  std::vector<OdGePoint2dArray> piecesOf(std::span<const OdGePoint2d> line) const;
};
using Cuts = std::span<const Cut>;  // from the outermost, which is the page

bool isLevelBox(std::span<const OdGePoint2dArray> loops);
Cut cutWithin(Cuts around, std::span<const OdGePoint2dArray> loops, bool isInverted);

// The opaque areas of a page that are yet to be drawn over the rest.
class Covers {
 public:
  // First all of them, with the numbers of their steps. Then the steps are taken again, to be asked about.
  void add(size_t step, Cuts cuts, std::span<const OdGePoint2dArray> loops, bool nonZero);
  void begin();
  void next() { ++step_; }
  bool touch(std::span<const OdGePoint2d> points, double reach) const;
  bool hide(Cuts cuts, const OdGePoint2dArray& area) const;  // together all that these leave of it

 private:
  // What clips leave of an area.
  struct Cover {
    size_t step;
    bool isNonZero;  // else the even-odd rule
    OdGeExtents2d room{};
    std::vector<std::array<OdGePoint2d, 2>> edges{};  // those of the clips last
    size_t ownEdges = 0;
    std::vector<size_t> ends{};          // of the outlines among them, when none takes anything away from another
    std::optional<EdgeTree> tree{};      // of the edges: a lake may have many thousands
    std::optional<Outlines> outlines{};  // without the clips
    std::vector<Cut> cuts{};             // those that go through it

    Cover(size_t step, Cuts around, std::span<const OdGePoint2dArray> loops, bool nonZero);
    template <class Found>
    void visit(const OdGeExtents2d& box, const Found& found) const;
    bool holds(const OdGePoint2d& point) const;
    std::pair<size_t, size_t> edgesAround(const OdGePoint2d& point) const;
    bool splitAlong(size_t edge, const OdGePoint2dArray& part, std::vector<OdGePoint2dArray>& pieces) const;
    bool split(const OdGePoint2dArray& part, std::vector<OdGePoint2dArray>& pieces) const;
    bool isSplit(const OdGePoint2dArray& part) const;
  };
  const Cover* above(const OdGePoint2d& point) const;

  std::vector<Cover> covers_;
  EdgeTree tree_;
  size_t step_ = 0;
};

// They end where nobody sees it. The line reaches so far to either side.
bool showsAll(Cuts cuts, std::span<const OdGePoint2d> points, double reach);
std::vector<OdGePoint2dArray> lineInSight(Cuts cuts, std::span<const OdGePoint2d> line, double reach,
                                          const Covers& above = {});
std::vector<OdGePoint2dArray> areasInSight(Cuts cuts, std::span<const OdGePoint2dArray> loops,
                                           const Covers& above = {});

// The pixels of a picture that lies there, and those beside them: enlarged ones run into one another.
PixelRuns pixelsInSight(Cuts cuts, const Pixels& picture, OdGePoint2d origin, OdGeVector2d u, OdGeVector2d v);
bool isWhole(const Pixels& picture, const PixelRuns& seen);
// Only these of the picture. Others take the colour of the nearest: an edge looks as before, however small it is shown.
Pixels pixelsOf(const Pixels& picture, const PixelRuns& seen);
