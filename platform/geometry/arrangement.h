// Planar subdivision: splits edges at their intersections, removes those that enclose nothing, finds the cells and
// nests them.
//
// Without dangling edges and bridges the graph falls into biconnected components ("blocks"), which share at most single
// vertices. All contours of a block are simple loops: one is its outline, each of the others bounds a cell.
#pragma once
#include <functional>
#include <span>

#include "geometry/edge_tree.h"
#include "geometry/hatch_loop.h"
#include "geometry/interrupt_poll.h"
#include "geometry/planar_shape.h"

struct DrawnEdge {
  const OdGeCurve2d* curve;  // must be bounded
  OdDbObjectId tag;
  int loop = -1;  // the loop that this edge is part of, -1 if none
};

class Arrangement {
 public:
  // Welds points that are closer than the weld distance. Joins free ends that are no further apart than `gap`, and the
  // remaining ones with an edge within that distance.
  Arrangement(const std::vector<DrawnEdge>& edges, double weldDistance, double gap, InterruptPoll poll);

  OdArray<OdGeHatchLoop> cells() const;  // one contour per cell, ordered by the earliest edge in it
  // The cell that contains a point, with all islands in it.
  OdGeLocation cellAt(OdGePoint2d p, OdArray<OdGeHatchLoop>& loops) const;
  // The boundaries of all filled cells, with the filled side on the left. Walks from the outside through all cells:
  // calls cross() for each loop whose edge it crosses, in either direction, and then isFilled() once for each new cell.
  std::vector<OdArray<OdGeCurve2dPtr>> boundsOfFilled(const std::function<void(int loop)>& cross,
                                                      const std::function<bool()>& isFilled) const;

 private:
  // Most edges are segments, so only their end points are stored.
  struct Source {
    OdGePoint2d ends[2];
    OdDbObjectId tag;
    int curve;               // index in curves_, or -1 for a segment
    bool isPoint;            // too short to be split: both ends become one vertex
    std::vector<int> loops;  // all loops that use this edge
    int number = -1;         // in the order in which edges were given; -1 if it closes a gap
  };
  struct Curve {
    OdGeCurve2dPtr curve;
    PlanarShape shape;
    double least, most;           // smallest and largest distance of a conic from its centre
    OdGeDoubleArray crossings{};  // parameters where a spline intersects itself
  };
  struct Cut {
    int source;
    double at;
    OdGePoint2d point;
  };
  struct Stop {  // an end of an edge, or a point where it is split
    double at;
    int vertex;
  };
  struct Edge {
    int source;
    int vertex[2];
    int block = -1;        // -1 if it encloses nothing
    double from, to;       // parameters on the source
    OdGeCurve2dPtr curve;  // null for a segment
    double bow = 0;        // area between chord and curve, positive if the curve runs to the right of the chord
    int shared = -1;       // index in shared_ of the loops that use this edge; -1 if they are those of its source
  };
  class EdgeCurve;
  // Half-edges: 2·edge runs in the direction of the edge, 2·edge + 1 against it. A contour has its cell on the left.
  struct Contour {
    int block, first;
    double area = 0;
    // Linked lists of contours: the next one of the block, and the first block inside this cell.
    int nextOfBlock = -1, firstInside = -1;
    OdGeBoundBlock2d box = {};
  };
  struct Block {
    int outline = -1, firstContour = -1;
    int cell = -1;  // contour of the surrounding cell, or -1
    int nextInCell = -1;
  };
  struct Piece;

  void addSource(const OdGeCurve2d& curve, OdDbObjectId tag);
  PlanarShape shapeOf(const Source& source) const;
  OdGeBoundBlock2d boxOf(const Source& source) const;
  void findCuts(size_t firstNew);
  void cut(int source, double at, OdGePoint2d point);
  void pollCancellation(size_t found);  // polls for cancellation while two curves are intersected
  bool areApart(const Curve& a, const Curve& b) const;
  void cutWhereTheyMeet(int a, int b);
  void cutWhereTheyPart(int a, int b);
  void divide();
  void addPieces(int source, std::span<const Stop> stops);
  const std::vector<int>& loopsOn(const Edge& edge) const {
    return edge.shared < 0 ? sources_[edge.source].loops : shared_[edge.shared];
  }
  void addLoopsOf(const Edge& other, Edge& edge);
  void dropCoincident();
  void dropEdges(const std::vector<bool>& dropped);
  bool coincide(const Edge& a, const Edge& b) const;
  bool closeGaps(double gap);  // true if any were closed
  int wallBefore(int freeEnd, double gap, const EdgeTree& walls) const;
  void connectVertices();
  void findBlocks();
  void sortAroundVertices();
  void traceContours();
  bool dissolveThinCells();  // true if there were any
  void nestBlocks();

  EdgeCurve curveOf(const Edge& edge) const;
  OdGeBoundBlock2d boxOf(const Edge& edge) const;
  int start(int half) const { return edges_[half >> 1].vertex[half & 1]; }
  int end(int half) const { return edges_[half >> 1].vertex[1 - (half & 1)]; }
  int next(int half) const;  // the next half-edge along the contour
  OdGeVector2d leaving(int half) const;
  double bend(int a, int b) const;
  int facing(int edge, OdGePoint2d p, int rankBelow, bool& isSure) const;
  int cellAround(OdGePoint2d p, int rankBelow) const;
  bool isInBoxOf(int contour, OdGePoint2d p) const;
  int smallestCellAround(OdGePoint2d p, int rankBelow) const;
  bool surrounds(int contour, OdGePoint2d p) const;
  int rankOf(int edge) const { return edges_[edge].block < 0 ? int(blocks_.size()) : ranks_[edges_[edge].block]; }

  std::vector<bool> filledContours(const std::function<void(int loop)>& cross,
                                   const std::function<bool()>& isFilled) const;
  OdGeHatchLoop drawnAlong(const std::vector<int>& halves) const;
  OdGeHatchLoop loopOf(int contour, int level) const;
  int earliestEdge(int contour) const;
  OdGeCurve2dPtr curveOf(const Piece& piece) const;
  bool follows(const Piece& a, const Piece& b) const;

  double weld_;
  InterruptPoll poll_;
  std::vector<Source> sources_;
  int firstGap_ = std::numeric_limits<int>::max();  // sources from this index on are segments that close gaps
  std::vector<Curve> curves_;
  std::vector<Cut> cuts_;
  OdArray<OdGeMeeting2d> meetings_;
  std::vector<OdGePoint2d> vertices_;
  std::vector<Edge> edges_;
  std::vector<std::vector<int>> shared_;
  std::vector<Stop> kept_;                            // buffer of addPieces()
  std::vector<int> around_, aroundStart_, position_;  // half-edges that leave each vertex, counter-clockwise
  std::vector<Contour> contours_;
  std::vector<int> contourOf_;  // by half-edge
  std::vector<Block> blocks_;
  std::vector<int> ranks_;  // by block: a block has a lower rank than those inside it
  EdgeTree tree_;
};
