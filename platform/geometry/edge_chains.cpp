#include "geometry/edge_chains.h"

#include "geometry/boolean_loop.h"
#include "geometry/gap_pairs.h"
#include "geometry/linear2d.h"
#include "geometry/point_weld.h"

namespace {
struct Chainer {
  OdArray<ChainEdge> edges;
  double weldDistance;
  InterruptPoll& poll;
  std::vector<int> free;                // edges that may be joined
  std::vector<int> start, end;          // vertices of each edge
  std::vector<std::vector<int>> leave;  // half-edges by start vertex: 2·edge, or 2·edge + 1 for the reverse direction
  std::vector<bool> used;
  std::vector<int> placeOnPath;  // by vertex: position in the path of the half-edge that starts there
  std::vector<int> path;
  std::vector<std::pair<int, OdGeHatchLoop>> found;  // each with the index of its earliest edge

  int from(int half) const { return half & 1 ? end[half >> 1] : start[half >> 1]; }
  int to(int half) const { return from(half ^ 1); }

  // The direction in which a half-edge leaves its start.
  OdGeVector2d leaving(int half) const {
    const OdGeCurve2d& curve = *edges[half >> 1].curve;
    OdGeInterval range = curve.getInterval();
    return half & 1 ? -curve.firstDeriv(range.upperBound()) : curve.firstDeriv(range.lowerBound());
  }

  OdGeHatchLoop take(std::vector<int> halves, bool closed) {
    OdGeHatchLoop loop;
    loop.closed = closed;
    for (int half : halves) {
      ChainEdge& edge = edges[half >> 1];
      if (half & 1) edge.curve->reverseParam();
      loop.edges.append(std::move(edge.curve));
      loop.tags.append(edge.tag);
    }
    loop.putInOrder(weldDistance);
    return loop;
  }
  void emit(std::vector<int> halves, bool closed) {
    auto earliest = std::min_element(halves.begin(), halves.end());  // half-edges sort in the order of their edges
    int first = *earliest >> 1;
    // An open chain takes the direction of its earliest edge.
    if (!closed && (*earliest & 1)) halves = reversed(std::move(halves));
    found.push_back({first, take(std::move(halves), closed)});
  }
  static std::vector<int> reversed(std::vector<int> halves) {
    std::reverse(halves.begin(), halves.end());
    for (int& half : halves) half ^= 1;
    return halves;
  }

  void takeKnownLoops() {
    std::vector<std::vector<int>> known;
    for (int i = 0; i < edges.length(); ++i) {
      int loop = edges[i].loop;
      if (loop >= 0) {
        if (loop >= int(known.size())) known.resize(loop + 1);
        known[loop].push_back(2 * i);
      } else if (edges[i].curve->isClosed(OdGeTol(weldDistance))) {
        emit({2 * i}, true);
      } else {
        free.push_back(i);
      }
    }
    for (auto& halves : known) {
      if (!halves.empty()) emit(std::move(halves), true);
    }
  }

  void weldEnds() {
    std::vector<WeldPoint> ends;
    for (int i : free) {
      OdGePoint2d p, q;
      edges[i].curve->hasStartPoint(p);
      edges[i].curve->hasEndPoint(q);
      ends.push_back({p, true});
      ends.push_back({q, true});
    }
    leave.assign(weld(ends, weldDistance, poll).size(), {});
    placeOnPath.assign(leave.size(), -1);
    start.assign(edges.size(), -1);
    end.assign(edges.size(), -1);
    for (size_t k = 0; k < free.size(); ++k) connect(free[k], ends[2 * k].group, ends[2 * k + 1].group);
  }
  void connect(int edge, int a, int b) {
    start[edge] = a;
    end[edge] = b;
    leave[a].push_back(2 * edge);
    leave[b].push_back(2 * edge + 1);
  }

  void closeGaps(double gap) {
    std::vector<FreeEnd> ends;
    std::vector<int> vertices;
    for (int v = 0; v < int(leave.size()); ++v) {
      if (leave[v].size() != 1) continue;
      const OdGeCurve2d& curve = *edges[leave[v][0] >> 1].curve;
      OdGeInterval range = curve.getInterval();
      OdGePoint2d p = curve.evalPoint(leave[v][0] & 1 ? range.upperBound() : range.lowerBound());
      ends.push_back({p, leave[v][0] >> 1, to(leave[v][0]), curve.length()});
      vertices.push_back(v);
    }
    for (auto [a, b] : pairFreeEnds(ends, gap, poll)) {
      OdDbObjectId tag = edges[ends[a].edge].tag.isNull() ? edges[ends[b].edge].tag : edges[ends[a].edge].tag;
      edges.append({std::make_unique<OdGeLineSeg2d>(ends[a].point, ends[b].point), tag});
      start.push_back(-1);
      end.push_back(-1);
      connect(edges.length() - 1, vertices[a], vertices[b]);
    }
  }

  int sharpestLeft(int arriving) const {
    double back = leaving(arriving ^ 1).angle(), least = 7;
    int best = -1;
    for (int half : leave[to(arriving)]) {
      if (used[half >> 1]) continue;
      double turn = reduceAngle(back - leaving(half).angle());
      if (turn < 1e-9) turn = Oda2PI;  // turning straight back is the last choice
      if (turn < least) {
        least = turn;
        best = half;
      }
    }
    return best;
  }

  void step(int half) {
    used[half >> 1] = true;
    placeOnPath[from(half)] = int(path.size());
    path.push_back(half);
    int place = placeOnPath[to(half)];
    if (place < 0) return;
    std::vector<int> loop(path.begin() + place, path.end());
    for (int h : loop) placeOnPath[from(h)] = -1;
    path.resize(place);
    emit(std::move(loop), true);
  }
  void goOn() {
    while (!path.empty()) {
      poll();
      int next = sharpestLeft(path.back());
      if (next < 0) return;
      step(next);
    }
  }
  void follow(int edge) {
    step(2 * edge);
    goOn();
    if (path.empty()) return;
    for (int half : path) placeOnPath[from(half)] = -1;
    path = reversed(std::move(path));  // continue from the other end
    for (int i = 0; i < int(path.size()); ++i) placeOnPath[from(path[i])] = i;
    goOn();
    for (int half : path) placeOnPath[from(half)] = -1;
    if (!path.empty()) emit(std::move(path), false);
    path.clear();
  }
};
}

OdArray<OdGeHatchLoop> chainEdges(OdArray<ChainEdge> edges, double weldDistance, double gap, InterruptPoll& poll) {
  // Drop edges shorter than the weld distance: both of their ends would become one vertex.
  auto isPoint = [&](const ChainEdge& edge) {
    OdGeBoundBlock2d box = edge.curve->orthoBoundBlock();
    return edge.loop < 0 && box.minPoint.distanceTo(box.maxPoint) <= weldDistance;
  };
  edges.erase(std::remove_if(edges.begin(), edges.end(), isPoint), edges.end());
  Chainer chainer{std::move(edges), weldDistance, poll, {}, {}, {}, {}, {}, {}, {}, {}};
  chainer.takeKnownLoops();
  chainer.weldEnds();
  if (gap > weldDistance) chainer.closeGaps(gap);
  chainer.used.assign(chainer.edges.size(), false);
  for (int edge : chainer.free) {
    if (!chainer.used[edge]) chainer.follow(edge);
  }
  std::sort(chainer.found.begin(), chainer.found.end(), [](const auto& a, const auto& b) { return a.first < b.first; });

  OdArray<OdGeHatchLoop> loops;
  OdArray<OdGeBooleanLoop> shapes;
  for (auto& [earliest, loop] : chainer.found) {
    poll();
    shapes.append(OdGeBooleanLoop(loop.edges, weldDistance));
    loops.append(std::move(loop));
  }
  OdArray<int> depths = OdGeBooleanHatch::depths(shapes, &poll);
  for (int i = 0; i < loops.length(); ++i) loops[i].level = depths[i];
  return loops;
}
