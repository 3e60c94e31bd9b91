// The operations of the modeller on the kernel's shapes. They throw Standard_Failure.
#pragma once
#include "modeller/shapes.h"

// ---- Primitives, centred at the origin, with their axis along Z (primitives.cpp) ----
TopoDS_Shape makeBox(double x, double y, double z);
TopoDS_Shape makeWedge(double x, double y, double z);
TopoDS_Shape makeFrustum(double height, double xRadius, double yRadius, double topXRadius);
TopoDS_Shape makeSphere(double radius);
TopoDS_Shape makeTorus(double major, double minor);
TopoDS_Shape makePyramid(double height, int sides, double radius, double topRadius);

// ---- Bodies from profiles (sweeps_and_lofts.cpp) ----
TopoDS_Shape extruded(const BodyShape& profile, const OdGeVector3d& by);
TopoDS_Shape extrudedWithDraft(const BodyShape& profile, const OdGeVector3d& by, double draft);
TopoDS_Shape revolved(const BodyShape& profile, const OdGePoint3d& axisPoint, const OdGeVector3d& axis,
                      double startAngle, double angle);
TopoDS_Shape swept(const BodyShape& profile, std::span<const BodyCurve> path, const SweepForm& form);
TopoDS_Shape lofted(const std::vector<BodyShape>& profiles, bool isRuled, bool isClosed, bool isSolid);
TopoDS_Shape loftedWithEndDirections(const std::vector<BodyShape>& profiles, const LoftEnd& first, const LoftEnd& last,
                                     bool isSolid);
TopoDS_Shape loftedMatched(const std::vector<std::vector<BodyCurve>>& outlines, bool isSolid);
TopoDS_Shape loftedAlong(const std::vector<BodyShape>& profiles, std::span<const BodyCurve> path, bool isSolid);

// Combines the first body with all others (boolean_operations.cpp).
TopoDS_Shape combined(const std::vector<BodyShape>& bodies, BodyOperation operation);

// ---- Cuts (slices_and_sections.cpp) ----
// A compound of two: the part in front of the plane or surface, and the part behind it.
TopoDS_Shape slicedBy(const OdGePlane& plane, const BodyShape& body);
TopoDS_Shape slicedBy(const BodyShape& surface, const BodyShape& body);
TopoDS_Shape sectionOf(const BodyShape& body, const OdGePlane& plane);  // faces; for a surface, edges

// ---- Edges (fillets_and_chamfers.cpp) ----
TopoDS_Shape filleted(const TopoDS_Shape& body, const std::vector<TopoDS_Edge>& edges, std::span<const double> radii);
TopoDS_Shape chamfered(const TopoDS_Shape& body, const std::vector<TopoDS_Edge>& edges, const TopoDS_Shape& baseFace,
                       double baseDistance, double otherDistance);
