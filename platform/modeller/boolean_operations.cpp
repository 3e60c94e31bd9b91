// Unites, subtracts and intersects bodies.
#include <BRepBndLib.hxx>
#include <Bnd_Box.hxx>
#include <gp_Sphere.hxx>

#include "modeller/operations.h"

namespace {

// If bodies can't be united in one step, tries them one by one, in the opposite order, or with only the part that one
// adds to the other. Bodies that merely touch in a line or point stay separate solids.
TopoDS_Shape united(const TopoDS_Shape& body, const TopTools_ListOfShape& others) {
  try {
    return runBoolean<BRepAlgoAPI_Fuse>(body, others);
  } catch (const Standard_Failure&) {
  }
  if (others.Extent() > 1) {
    TopoDS_Shape whole = body;
    // Each step has a list of one, so it goes through the other attempts below instead of coming
    // back here. If one body can't be added, the exception ends the whole union.
    for (const TopoDS_Shape& other : others) whole = united(whole, list(other));
    return whole;
  }
  const TopoDS_Shape& other = others.First();
  // What is left of the second body after the cut only touches the first one, so the union needn't
  // deal with overlapping volumes.
  const auto added = [](const TopoDS_Shape& to, const TopoDS_Shape& more) {
    return runBoolean<BRepAlgoAPI_Fuse>(to, list(runBoolean<BRepAlgoAPI_Cut>(more, list(to))));
  };
  const std::function<TopoDS_Shape()> attempts[] = {[&] { return runBoolean<BRepAlgoAPI_Fuse>(other, list(body)); },
                                                    [&] { return added(body, other); },
                                                    [&] { return added(other, body); }};
  // A common solid means that the bodies overlap. Returning them side by side would then count the
  // shared volume twice, so the union must succeed or fail openly.
  if (!pieces(runBoolean<BRepAlgoAPI_Common>(body, others), TopAbs_SOLID).empty()) {
    for (const auto& attempt : attempts) {
      try {
        return attempt();
      } catch (const Standard_Failure&) {
      }
    }
    throw Standard_Failure("cannot be united");
  }
  std::vector<TopoDS_Shape> solids = pieces(body, TopAbs_SOLID);
  std::ranges::copy(pieces(other, TopAbs_SOLID), std::back_inserter(solids));
  return makeCompound(solids);
}

// Turns the poles of a full sphere away from the other bodies.
BodyShape turnedFrom(const BodyShape& body, const std::vector<BodyShape>& others) {
  Bnd_Box box;
  for (const BodyShape& other : others)
    if (other != body) BRepBndLib::Add(shapeOf(other), box, false);
  // The box stays void if there is no other body to turn away from.
  if (box.IsVoid()) return body;
  const gp_Pnt middle((box.CornerMin().XYZ() + box.CornerMax().XYZ()) / 2);
  return withPoles(body, [&](const gp_Sphere& ball) {
    const gp_Vec away(middle, ball.Location());
    const gp_Ax2 old(ball.Location(), ball.Position().Direction(), ball.Position().XDirection());
    // A ball centred on the middle of the others has no far side, so its frame stays.
    if (away.Magnitude() < 1e-3 * ball.Radius()) return old;
    // The cross product with a parallel vector would vanish, so the old X direction steps in when
    // the axis already points along the line.
    const gp_Vec side = away.Crossed(away.IsParallel(old.Direction(), 1e-3) ? old.XDirection() : old.Direction());
    return gp_Ax2(ball.Location(), side.Crossed(away), away);
  });
}

}  // namespace

// Needs at least one body; the first is the one that the others are added to, cut from or
// intersected with.
TopoDS_Shape combined(const std::vector<BodyShape>& bodies, BodyOperation operation) {
  // The turned spheres go into a copy, because turnedFrom() recognises a body among the others by
  // comparing it with the original list.
  std::vector<BodyShape> parts = bodies;
  if (operation == BodyOperation::kIntersect)
    for (BodyShape& part : parts) part = turnedFrom(part, bodies);
  TopTools_ListOfShape others;
  for (size_t i = 1; i < parts.size(); ++i) others.Append(shapeOf(parts[i]));
  TopoDS_Shape made;
  if (operation == BodyOperation::kUnite) {
    made = united(shapeOf(bodies[0]), others);
  } else if (operation == BodyOperation::kSubtract) {
    made = runBoolean<BRepAlgoAPI_Cut>(shapeOf(bodies[0]), others);
  } else {
    made = runBoolean<BRepAlgoAPI_Common>(shapeOf(parts[0]), others);
  }
  const std::vector<TopoDS_Shape> faces = pieces(made, TopAbs_FACE);
  // Faces without any solid are sewn together first; a result without faces is passed on as it is.
  if (faces.empty() || !pieces(made, TopAbs_SOLID).empty()) return merged(made, bodies);
  return merged(sewn(faces, false), bodies);
}
