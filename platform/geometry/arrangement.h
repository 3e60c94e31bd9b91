// The plane divided by edges: cut where they meet, freed of what encloses nothing, and hung into one another.
//
// What remains after dangling edges and bridges are gone falls into blocks, which share single points at most. All
// contours of a block are simple loops: one outline, the others each round a cell.
#pragma once
#include <functional>
#include <span>

#include "geometry/edge_tree.h"
#include "geometry/hatch_loop.h"
#include "geometry/interrupt_poll.h"
#include "geometry/planar_shape.h"

struct DrawnEdge {
  const OdGeCurve2d* curve;  // bounded
  OdDbObjectId tag;
  int loop = -1;  // that it is a part of
};

class Arrangement {
 public:
  // Points within the weld distance are one. Free ends up to the gap apart are joined, and others with the edge
  // that they almost reach.
  Arrangement(const std::vector<DrawnEdge>& edges, double weldDistance, double gap, InterruptPoll poll);

  OdArray<OdGeHatchLoop> cells() const;  // the contour of each, by the earliest edge in it
  // The cell around a point with all that lies in it.
  OdGeLocation cellAt(OdGePoint2d p, OdArray<OdGeHatchLoop>& loops) const;
  // What bounds the filled cells, with these on the left. Asked is on a walk from the outside through all cells, which
  // tells of each loop whose edge it crosses, to and fro.
  std::vector<OdArray<OdGeCurve2dPtr>> boundsOfFilled(const std::function<void(int loop)>& cross,
                                                      const std::function<bool()>& isFilled) const;

 private:
  // Most edges are segments: no more is kept of them than their ends.
  struct Source {
    OdGePoint2d ends[2];
    OdDbObjectId tag;
    int curve;               // in curves_; -1: a segment
    bool isPoint;            // too short to be cut: its ends become one
    std::vector<int> loops;  // all that it is a part of
  };
  struct Curve {
    OdGeCurve2dPtr curve;
    PlanarShape shape;
    double least, most;           // how near to its centre a conic comes, and how far it goes
    OdGeDoubleArray crossings{};  // where a spline meets itself
  };
  struct Cut {
    int source;
    double at;
    OdGePoint2d point;
  };
  struct Stop {  // where an edge ends or is cut
    double at;
    int vertex;
  };
  struct Edge {
    int source;
    int vertex[2];
    int block = -1;        // -1: encloses nothing
    double from, to;       // of the source's parameter
    OdGeCurve2dPtr curve;  // null: a segment
    double bow = 0;        // the area between the chord and the curve, positive when the curve runs on its right
    int shared = -1;       // in shared_: the loops that it is a part of; -1: those of its source
  };
  class EdgeCurve;
  // Half-edges: 2·edge runs as the edge does, 2·edge + 1 against it. A contour has its cell on the left.
  struct Contour {
    int block, first;
    double area = 0;
    int nextOfBlock = -1, firstInside = -1;  // the blocks in this cell
    OdGeBoundBlock2d box = {};
  };
  struct Block {
    int outline = -1, firstContour = -1;
    int cell = -1;  // the contour of the cell around it; -1: none
    int nextInCell = -1;
  };
  struct Piece;

  void addSource(const OdGeCurve2d& curve, OdDbObjectId tag);
  PlanarShape shapeOf(const Source& source) const;
  OdGeBoundBlock2d boxOf(const Source& source) const;
  void findCuts(size_t firstNew);
  void cut(int source, double at, OdGePoint2d point);
  void lookAround(size_t found);  // while two curves are compared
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
  bool closeGaps(double gap);  // true when there were any
  int wallBefore(int freeEnd, double gap, const EdgeTree& walls) const;
  void connectVertices();
  void findBlocks();
  void sortAroundVertices();
  void traceContours();
  bool dissolveThinCells();  // true when there were any
  void nestBlocks();

  EdgeCurve curveOf(const Edge& edge) const;
  OdGeBoundBlock2d boxOf(const Edge& edge) const;
  int start(int half) const { return edges_[half >> 1].vertex[half & 1]; }
  int end(int half) const { return edges_[half >> 1].vertex[1 - (half & 1)]; }
  int next(int half) const;  // along the contour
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
  int firstGap_ = std::numeric_limits<int>::max();  // the sources from here on close gaps
  std::vector<Curve> curves_;
  std::vector<Cut> cuts_;
  OdArray<OdGeMeeting2d> meetings_;
  std::vector<OdGePoint2d> vertices_;
  std::vector<Edge> edges_;
  std::vector<std::vector<int>> shared_;
  std::vector<Stop> kept_;                            // while pieces are made
  std::vector<int> around_, aroundStart_, position_;  // half-edges leaving each vertex, counter-clockwise
  std::vector<Contour> contours_;
  std::vector<int> contourOf_;  // of each half-edge
  std::vector<Block> blocks_;
  std::vector<int> ranks_;  // of blocks: what contains comes before what is contained
  EdgeTree tree_;
};
