// What the user has drawn or typed for an object that a command hasn't finished: the points of a polyline, the lines of
// a note. While this exists, files saved before the command ends contain the object that `drawn` returns, if any.
//
//   const DrawnSoFar soFar([&] { return points.size() > 1 ? splineThrough(points) : nullptr; });
#pragma once
#include <functional>
#include <memory>
#include <vector>

class OdDbEntity;

class DrawnSoFar {
 public:
  using Drawn = std::function<std::unique_ptr<OdDbEntity>()>;
  explicit DrawnSoFar(Drawn drawn);
  ~DrawnSoFar();
  DrawnSoFar(const DrawnSoFar&) = delete;

  static std::vector<std::unique_ptr<OdDbEntity>> all();

 private:
  const Drawn drawn_;
};
