// Base class of filers that describe an object independently of its drawing, for instance to compare objects.
// Refers to other objects by name if possible. Omits what may differ between equal objects: handles, reactors and
// this program's own notes.
#pragma once
#include "database/filer.h"

class OdDbObject;

class DescriptionFiler : public OdDbDxfFiler {
 public:
  OdDb::FilerType filerType() const override { return OdDb::kUndoFiler; }  // ignore the original file format
  bool hasRoomToRepeat(const void* shared, size_t bytes) override { return repeated_.hasRoom(shared, bytes); }

 protected:
  virtual void describeUnnamed(
      OdDbObjectId id) = 0;  // called for references to objects that have no name or only a generated one
  void describeData(const OdResBufList& extendedData);
  void writeHandle(int, OdDbHandle) override {}
  void writeName(int group, OdDbObjectId id) override;
  void writeObjectId(int group, OdDbObjectId id) override;

 private:
  Repeated repeated_;
};
