// SOLIDEDIT: faces, edges and bodies of solids changed in place.
#pragma once
#include "app/command.h"
#include "solids/modeller.h"

class CKvSolidEditCmd final : public RxCommand {
  int execute() override;
  void undoBack() override;  // through what was done since a face, an edge or a body was last asked for

  // solidedit_faces.cpp
  HostStatus editFaces();
  HostStatus changeFaces(const OdString& option);
  HostStatus replaceChecked(OdDbObjectId id, const BodyShape& shape);  // and tells of the check when SOLIDCHECK is on
  HostStatus extrudeFaces(OdDbObjectId id, const std::vector<int>& faces);
  HostStatus rotateFaces(OdDbObjectId id, const std::vector<int>& faces);
  HostStatus taperFaces(OdDbObjectId id, const std::vector<int>& faces);

  HostStatus putMaterial(OdDbObjectId id, const OdArray<OdDbFullSubentPath>& faces);

  HostStatus editEdges();
  HostStatus selectEdges(OdDbObjectId& solid, OdArray<OdDbFullSubentPath>& edges);
  HostStatus changeEdges(bool paints);
  HostStatus paint(OdDbObjectId id, const OdArray<OdDbFullSubentPath>& parts);
  HostStatus editBody();
  HostStatus changeBody(const OdString& option);
  HostStatus shell(OdDbObjectId id);
  HostStatus pickSolid(OdDbObjectId& id);
  HostStatus replace(OdDbObjectId id, const BodyShape& shape);
  static HostStatus askMove(OdGeVector3d& by);  // may be nothing

  int earlierMarks_ = 0;
};
