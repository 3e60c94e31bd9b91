/*
 * Keeps a list of all living DrawnSoFar objects, from which all() collects their unfinished
 * objects in order of construction, leaving out null results.
 */
#include "editor/drawn_so_far.h"

#include "entities/entity.h"

static std::vector<const DrawnSoFar*> existing;

DrawnSoFar::DrawnSoFar(Drawn drawn) : drawn_(std::move(drawn)) { existing.push_back(this); }
DrawnSoFar::~DrawnSoFar() { std::erase(existing, this); }

std::vector<std::unique_ptr<OdDbEntity>> DrawnSoFar::all() {
  std::vector<std::unique_ptr<OdDbEntity>> objects;
  for (const DrawnSoFar* one : existing)
    if (auto object = one->drawn_()) objects.push_back(std::move(object));
  return objects;
}
