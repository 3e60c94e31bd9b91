// Matches the rooms of a plan before and after a change, so that hatches follow their rooms.
//
// A room is identified by its sides and corners. A side is an edge together with the side of it on which the room lies.
// A room corresponds to the new room with which it shares the most sides and corners, weighted by length.
#pragma once
#include <functional>
#include <map>
#include <set>

#include "boundary/loop_finder.h"
#include "geometry/edge_tree.h"

double areaOf(const HatchLoopInfo::Curves& outline);  // an open outline is closed by a straight edge
bool isSameOutline(const HatchLoopInfo::Curves& a, const HatchLoopInfo::Curves& b, bool mayBeMoved = false);

class ChangedPlan {
 public:
  // add() adds the former objects to the builder `before` and the present ones to `now`. Both have to be prepared.
  ChangedPlan(CKvBoundLoopBuilder& before, CKvBoundLoopBuilder& now) : before_(before), now_(now) {}
  // `before` is null for new objects, `now` for erased ones. For an unchanged object, both are the same.
  void add(OdDbObjectId id, const OdDbEntity* before, const OdDbEntity* now, const OdGeMatrix3d* toWorld = nullptr);
  void evaluate();

  const OdArray<OdGeHatchLoop>& roomsBefore() const { return roomsBefore_; }
  // The present room that corresponds to a former one. Null if there is none, or if the room was joined with another
  // one that still counts. It may have been joined with those in `together`, and with areas behind an erased wall or
  // piece of furniture unless `isTaken` returns true for them.
  using IsTaken = std::function<bool(const OdGeHatchLoop& room)>;
  const OdGeHatchLoop* find(int roomBefore, const std::set<int>& together, const IsTaken& isTaken);
  // Whether a changed edge that used to bound a room now stands free within the area, as after cutting a door into a
  // wall.
  bool hasOpened(const std::function<bool(OdGePoint2d)>& isInArea) const;

 private:
  struct Object {
    size_t before, now;  // index of its first edge in each builder
    bool isChanged;
  };
  // The former edge that corresponds to a present one.
  struct Origin {
    int edge = -1;
    bool isReversed = false, isChanged = false;
    bool mayBeMirrored = false;  // if so, the room is on the other side of the edge
    bool isByPlace = false;      // found by position: each part of the edge may correspond to another former edge
  };
  struct Match {
    int room = -1;
    double likeness = 0, part = 0;  // part: fraction of its sides that the former room has kept
    bool keepsCorner = false;
  };
  // One assumption about how the objects have changed, since the same result can have several causes.
  struct Reading {
    std::vector<Origin> origins;  // by present edge
    std::vector<Match> matches;   // by former room
  };
  // The weight of each side {side, -1} and corner {side, next side} of a room.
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
  bool knowsObjects_ = false;  // otherwise, former rooms are matched by position alone
  EdgeTree places_;            // index of the former edges by position
  OdArray<OdGeHatchLoop> roomsBefore_, roomsNow_;
  std::vector<Reading> readings_;
};
