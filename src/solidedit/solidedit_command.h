// SOLIDEDIT: edits faces, edges and bodies of solids.
#pragma once
#include "app/command.h"
#include "solids/modeller.h"

class CKvSolidEditCmd final : public RxCommand {
  int execute() override;
  void undoBack() override;  // undoes all steps since the last question for a face, an edge or a body

  // solidedit_faces.cpp
  HostStatus editFaces();
  HostStatus changeFaces(const OdString& option);
  // Also reports the result of the validity check if SOLIDCHECK is on.
  HostStatus replaceChecked(OdDbObjectId id, const BodyShape& shape);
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
  static HostStatus askMove(OdGeVector3d& by);  // the result may be zero

  int earlierMarks_ = 0;
};
