// PEDIT: edits one or several polylines or meshes.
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
  enum Kind { kFlat = 1, kSpatial = 2, kMesh = 4 };  // bits; types of the selected objects

  HostStatus selectObjects();
  HostStatus selectSeveral();
  HostStatus takeSeveral(const OdDbObjectIdArray& ids);
  HostStatus takeOne(OdDbObjectId id);  // RTREJ if it isn't a polyline
  void add(OdDbObjectId id);
  HostStatus run();
  OdString prompt(OdString& words) const;
  HostStatus perform(const OdString& option);

  // ---- pedit_options.cpp ----
  void close();
  void open();
  void spline();
  void fit();
  void decurve();
  void reverse();
  HostStatus askWidth();
  HostStatus askLinetypeGeneration();
  bool clipsViewport(OdDbObjectId id, int message) const;  // true after printing the message; 0: no message

  // ---- pedit_mesh.cpp ----
  void smooth();
  void desmooth();
  void closeMeshes(bool rows, bool closed);
  HostStatus editMeshVertices();

  HostStatus joinSelected();  // pedit_join.cpp
  HostStatus joinAmongThem();
  HostStatus editVertices();  // pedit_vertices.cpp

  OdDbObjectIdArray ids_;
  std::vector<OdDbObjectIdArray> earlierIds_;  // ids_ before each option, for Undo
  int kinds_ = 0;
  bool isMultiple_ = false;
  bool gaveTangents_ = false;  // converted to a 2D polyline only because of its tangents
};
