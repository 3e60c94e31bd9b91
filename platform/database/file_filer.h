// Between the objects of a drawing and the groups of a file.
#pragma once
#include <unordered_map>

#include "database/group_stream.h"

class OdDbObject;

struct FileForm {
  OdDb::DwgVersion version = OdDb::k2018;
  // DXF: references by name, angles in degrees, only what the version can hold. Otherwise nothing is lost or converted.
  bool isDxf = true;
};

class FileWriter final : public OdDbDxfFiler {
 public:
  FileWriter(const OdDbDatabase& database, GroupOutput& out, const FileForm& form);
  // The object with its extended data, then the entities that it owns.
  void writeObject(const OdDbObject& object);
  // The fields alone, behind a beginning that the caller wrote.
  void writeFields(const OdDbObject& object);
  void setInPaperSpace(bool paper) { inPaperSpace_ = paper; }
  // For the groups that files have between objects: they get handles that no object has.
  uint64_t spareHandle() { return nextSpareHandle_++; }
  uint64_t handleSeed() const { return nextSpareHandle_; }
  GroupOutput& out() { return out_; }
  const FileForm& form() const { return form_; }

  OdDb::FilerType filerType() const override { return form_.isDxf ? OdDb::kDxfFileFiler : OdDb::kFileFiler; }
  OdDbDatabase* database() const override { return const_cast<OdDbDatabase*>(&database_); }
  OdDb::DwgVersion dwgVersion() const override { return form_.version; }

 private:
  void writeString(int group, std::wstring_view value) override;
  void writeInteger(int group, int64_t value) override;
  void writeDouble(int group, double value) override;
  void writeAngle(int group, double radians) override;
  void writePoint2d(int group, const OdGePoint2d& value) override;
  void writePoint3d(int group, const OdGePoint3d& value) override;
  void writeBytes(int group, std::span<const uint8_t> value) override;
  void writeHandle(int group, OdDbHandle value) override;
  void writeObjectId(int group, OdDbObjectId value) override;
  void writeName(int group, OdDbObjectId value) override;
  void writePart(const OdDbObject& part) override;

  void beginClass(std::wstring_view name);
  bool isHeld(int group);  // by the version

  struct NewerGroup {
    int group;
    bool onlyAgain;  // the first one of this number is older
  };
  const OdDbDatabase& database_;
  GroupOutput& out_;
  FileForm form_;
  uint64_t nextSpareHandle_;
  bool inPaperSpace_ = false;
  bool inBraces_ = false;          // between 102 {… and 102 }
  std::vector<NewerGroup> newer_;  // what this version lacks in the class at hand
  std::vector<const OdDbObject*> parts_;
  std::unordered_map<OdDbObjectId, OdString> names_;
};
