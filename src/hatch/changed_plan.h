// Finds the rooms of a plan again after it has changed.
//
// A room is known by its sides, that is by the edges around it, each with the side on which the room lies, and by the
// corners between them. It is now where it shares most of them, by length.
#pragma once
#include <functional>
#include <map>
#include <set>

#include "boundary/loop_finder.h"
#include "geometry/edge_tree.h"

double areaOf(const HatchLoopInfo::Curves& outline);  // an open one is closed by a straight edge
bool isSameOutline(const HatchLoopInfo::Curves& a, const HatchLoopInfo::Curves& b, bool mayBeMoved = false);

class ChangedPlan {
 public:
  // Both builders have to be prepared. They get the objects as they were and as they are.
  ChangedPlan(CKvBoundLoopBuilder& before, CKvBoundLoopBuilder& now) : before_(before), now_(now) {}
  // Null: it wasn't there, or is gone. An object that hasn't changed is passed twice.
  void add(OdDbObjectId id, const OdDbEntity* before, const OdDbEntity* now, const OdGeMatrix3d* toWorld = nullptr);
  void evaluate();

  const OdArray<OdGeHatchLoop>& roomsBefore() const { return roomsBefore_; }
  // The outline of what this room has become. Null if there is nothing like it, or if it has opened to another room. It
  // may take in what lay behind a wall or piece of furniture that is gone, unless that is taken, and rooms in
  // `together`.
  using IsTaken = std::function<bool(const OdGeHatchLoop& room)>;
  const OdGeHatchLoop* find(int roomBefore, const std::set<int>& together, const IsTaken& isTaken);
  // Whether a changed edge that bounded something stands free in the area, as when a door was cut into a wall.
  bool hasOpened(const std::function<bool(OdGePoint2d)>& isInArea) const;

 private:
  struct Object {
    size_t before, now;  // where its edges begin
    bool isChanged;
  };
  // The edge that this one was before.
  struct Origin {
    int edge = -1;
    bool isReversed = false, isChanged = false;
    bool mayBeMirrored = false;  // then the room is on the other side
    bool isByPlace = false;      // each part of the edge may have been another one
  };
  struct Match {
    int room = -1;
    double likeness = 0, part = 0;  // part: how much of its sides the former room has kept
    bool keepsCorner = false;
  };
  // The same objects may have got where they are in several ways.
  struct Reading {
    std::vector<Origin> origins;  // by present edge
    std::vector<Match> matches;   // by former room
  };
  // By side, or corner between two sides: its part of the room's length.
  using Side = std::pair<int, int>;
  using Sides = std::map<Side, double>;
  using SideOf = std::function<int(const OdGeCurve2d& edge, int source)>;
  using IsMirrored = std::function<bool(int source)>;

  const Reading& reading(size_t number);
  Match matchOf(int room);
  std::vector<Origin> origins(bool mayHaveStayed) const;
  Origin originAt(const OdGeCurve2d& edge) const;
  static Sides sidesOf(const OdGeHatchLoop& room, const SideOf& sideOf, const IsMirrored& isMirrored);
  bool hasLostSide(const OdGeHatchLoop& room) const;
  const OdGeHatchLoop* onlyRoomLike(const OdGeHatchLoop& room) const;
  std::vector<Match> match(const std::vector<Origin>& origins, bool isMirrored) const;

  CKvBoundLoopBuilder &before_, &now_;
  std::vector<Object> objects_;
  bool knowsObjects_ = false;  // otherwise the former rooms are told by their place alone
  EdgeTree places_;  // of the former edges
  OdArray<OdGeHatchLoop> roomsBefore_, roomsNow_;
  std::vector<Reading> readings_;
};
