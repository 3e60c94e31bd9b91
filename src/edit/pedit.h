// PEDIT: polylines and meshes changed option by option, one or many at a time.
#pragma once
#include "app/command.h"
#include "entities/entity.h"

class CKvPeditCmd final : public RxCommand {
 public:
  int execute() override;
  bool rejectSelectedObject(OdDbObjectId id) override;
  void reportRejectedObjects(const OdDbObjectIdArray& selected, const OdDbObjectIdArray& newlySelected,
                             const OdDbObjectIdArray& rejected) override;

 private:
  enum Kind { kFlat = 1, kSpatial = 2, kMesh = 4 };  // what is edited, added up

  HostStatus selectObjects();
  HostStatus selectSeveral();
  HostStatus takeSeveral(const OdDbObjectIdArray& ids);
  HostStatus takeOne(OdDbObjectId id);  // RTREJ: no polyline
  void add(OdDbObjectId id);
  HostStatus run();
  OdString prompt(OdString& words) const;
  HostStatus perform(const OdString& option);

  // pedit_options.cpp
  void close();
  void open();
  void spline();
  void fit();
  void decurve();
  void reverse();
  HostStatus askWidth();
  HostStatus askLinetypeGeneration();
  bool clipsViewport(OdDbObjectId id, int message) const;  // says so; 0: silently

  // pedit_mesh.cpp
  void smooth();
  void desmooth();
  void closeMeshes(bool rows, bool closed);
  HostStatus editMeshVertices();

  HostStatus joinSelected();  // pedit_join.cpp
  HostStatus joinAmongThem();
  HostStatus editVertices();  // pedit_vertices.cpp

  OdDbObjectIdArray ids_;
  std::vector<OdDbObjectIdArray> earlierIds_;  // before each option: Undo brings objects back
  int kinds_ = 0;
  bool isMultiple_ = false;
  bool gaveTangents_ = false;  // for that alone a polyline was stored the old way
};
