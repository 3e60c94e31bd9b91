// What objects tell of themselves, wherever they are stored: names stand for what has one. Handles are others after
// each saving, and reactors and notes of this program say nothing of what an object is.
#pragma once
#include "database/filer.h"

class OdDbObject;

class Telling : public OdDbDxfFiler {
 public:
  OdDb::FilerType filerType() const override { return OdDb::kUndoFiler; }  // whatever form a file gave it
  bool hasRoomToRepeat(const void* shared, size_t bytes) override { return repeated_.hasRoom(shared, bytes); }

 protected:
  virtual void need(OdDbObjectId id) = 0;  // what has no name, or none that says enough
  void tellData(const OdResBufList& extendedData);
  void writeHandle(int, OdDbHandle) override {}
  void writeName(int group, OdDbObjectId id) override;
  void writeObjectId(int group, OdDbObjectId id) override;

 private:
  Repeated repeated_;
};
