// Between the objects of a drawing and the groups of a file.
#pragma once
#include <functional>
#include <mutex>
#include <unordered_map>

#include "database/files/dxf_format.h"
#include "database/files/group_stream.h"

class OdDbObject;
struct ForeignGroups;

struct FileForm {
  OdDb::DwgVersion version = OdDb::k2018;
  // DXF: references by name, angles in degrees, only what the version can hold. Otherwise nothing is lost or converted.
  bool isDxf = true;
  bool isOldest() const { return isDxf && version == OdDb::kR12; }  // no classes, ids or dictionaries
  OdString codePage = L"ANSI_1252";                                 // of text in versions before 2007
  bool isBits = false;   // the .dwg files of other programs: as DXF, but references are handles and angles radians
  bool isTrial = false;  // writes no objects: somebody only asks what would be lost
};

// What stands for the lines of an attribute before 2018: a single one, and extended data. Nothing when it has none. Set
// by the library of blocks.
struct LinesApart {
  OdString line;
  OdResBufList data;
};
extern LinesApart (*linesApart)(const OdDbObject& object);

class FileWriter final : public OdDbDxfFiler {
 public:
  FileWriter(const OdDbDatabase& database, GroupOutput& out, const FileForm& form);
  // The object with its extended data, then the entities that it owns. The tail adds groups to its last class.
  void writeObject(const OdDbObject& object, const std::function<void()>& tail = {});
  // The same behind a beginning that the caller wrote.
  void writeFields(const OdDbObject& object, const std::function<void()>& tail = {});
  void setClassNumber(const OdString& dxfName, int number) { classNumbers_[dxfName] = number; }
  void setInPaperSpace(bool paper) { inPaperSpace_ = paper; }
  // For the groups that files have between objects: they get handles that no object has.
  uint64_t spareHandle() { return nextSpareHandle_++; }
  uint64_t handleSeed() const { return nextSpareHandle_; }
  bool lacksRepeated() const { return repeated_.isTooMuch(); }
  bool lacksLooks() const { return lacksLooks_; }  // colors, transparency or backgrounds that the version can't hold
  // What DXF files have behind all objects since 2013: the bodies of solids, with the handles of their owners.
  const std::vector<std::pair<uint64_t, std::vector<uint8_t>>>& bodies() const { return bodies_; }

  OdDb::FilerType filerType() const override { return form_.isDxf ? OdDb::kDxfFileFiler : OdDb::kFileFiler; }
  OdDbDatabase* database() const override { return const_cast<OdDbDatabase*>(&database_); }
  OdDb::DwgVersion dwgVersion() const override { return form_.version; }
  bool leadsToShared() const override { return !form_.isDxf; }
  bool hasRoomToRepeat(const void* shared, size_t bytes) override { return repeated_.hasRoom(shared, bytes); }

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
  bool writeShared(int group, const void* place, const std::any& shared) override;

  void beginClass(std::wstring_view name);
  bool writesForeign(const std::shared_ptr<const ForeignGroups>& foreign);
  void findForeign();      // what other programs have in the class at hand
  void endGroups();        // of the class, with theirs; an embedded object may follow
  void endClass();         // with what they have behind it
  bool isHeld(int group);  // by the version
  void keepInData(int group, const OdResBuf& value);

  struct NewerGroup {
    int group;
    bool onlyAgain;  // the first one of this number is older
  };
  struct Class {
    std::vector<NewerGroup> newer;
  };
  const Class& classAtHand();
  const OdDbDatabase& database_;
  GroupOutput& out_;
  FileForm form_;
  uint64_t nextSpareHandle_;
  bool inPaperSpace_ = false, lacksLooks_ = false;
  bool inBraces_ = false;  // between 102 {… and 102 }
  bool isEntity_ = false;  // the object at hand
  LinesApart lines_;
  OdResBufList kept_;        // of a background or dimension style, which the version lacks: each group with its value
  bool isEmbedded_ = false;  // the object inside the one at hand, which only holds these lines
  const ForeignGroups* foreign_ = nullptr;
  size_t nextForeign_ = 0;
  OdResBufList groups_, others_;   // of foreign_, still to be written with the class at hand
  OdString class_;                 // at hand
  std::vector<NewerGroup> newer_;  // what this version lacks in the class at hand
  std::vector<const OdDbObject*> parts_;
  uint64_t handle_ = 0;  // of the object at hand
  int classNumber_ = 0;  // of what it stands for, when it is a proxy
  std::map<OdString, int> classNumbers_;
  std::vector<std::pair<uint64_t, std::vector<uint8_t>>> bodies_;
  std::unordered_map<OdDbObjectId, OdString> names_;
  std::unordered_map<std::wstring, Class> classes_;  // by their names
  std::unordered_map<const void*, int64_t> numbersOfShared_;
  Repeated repeated_;
};

struct ObjectHead {
  uint64_t handle = 0, owner = 0;
};
ObjectHead headOf(std::string_view type, std::span<const DxfItem> items);
// The oldest files tell the height of an entity in a group of its own: it becomes the Z of the points. Small programs
// leave out each coordinate that is 0, also the X that others begin a point with.
void completePoints(std::span<DxfItem> items);

// What objects of a file share, by the numbers that lead there. Those who read ahead know it, too.
class SharedInFile {
 public:
  std::any find(int64_t number) const {
    const std::lock_guard lock(mutex_);
    const auto found = all_.find(number);
    return found == all_.end() ? std::any() : found->second;
  }
  void store(int64_t number, std::any shared) {
    const std::lock_guard lock(mutex_);
    all_.emplace(number, std::move(shared));
  }

 private:
  mutable std::mutex mutex_;
  std::unordered_map<int64_t, std::any> all_;
};

// Gives the groups of one object of the file at a time. Names and handles lead to objects, also to those that come
// later in the file.
class FileReader final : public OdDbDxfFiler {
 public:
  explicit FileReader(OdDbDatabase& database);
  void setForm(const FileForm& form);
  void take(std::span<DxfItem> items) { readFrom(items); }
  OdResBufList rdXData();  // what stands behind the classes
  OdString decoded(std::string_view text) const { return decodeText(text); }
  OdDbObjectId idOf(OdDbHandle handle) const { return findHandle(handle); }
  // The object that the file knows by this handle, or calls so, got another one.
  void redirect(OdDbHandle handle, OdDbObjectId id) { redirected_[uint64_t(handle)] = id; }
  void redirect(NameOf what, std::string_view name, OdDbObjectId id) {
    names_[int(what)][std::string(name)] = id, last_[int(what)] = {};
  }
  OdDbHandle freeHandle(OdDbHandle wanted) const;  // the same, or null when another object has it

  // Some programs tell "a" from "A", or give a layer or block no name at all: each that the file defines gets one of
  // its own here. Who only names one may spell it as he likes.
  void define(NameOf what, const std::vector<OdString>& names);
  OdString nameOf(NameOf what, const OdString& name) const;
  OdString freeName(NameOf what, const OdString& name);

  // What each name of the file was found to mean, in the order of coming.
  struct Name {
    NameOf what;
    std::string_view name;  // stays where it is
    OdDbObjectId id;
  };
  const std::vector<Name>& names() const { return known_; }
  void meetName(NameOf what, std::string_view name) const { findName(what, name); }
  const FileForm& form() const { return form_; }
  SharedInFile& shared() const { return shared_; }

  OdDb::FilerType filerType() const override { return form_.isDxf ? OdDb::kDxfFileFiler : OdDb::kFileFiler; }
  OdDbDatabase* database() const override { return &database_; }
  OdDb::DwgVersion dwgVersion() const override { return form_.version; }

 private:
  OdString decodeText(std::string_view text) const override;
  OdDbObjectId findHandle(OdDbHandle handle) const override;
  OdDbObjectId findName(NameOf what, std::string_view name) const override;
  std::any findShared(int64_t number) const override { return shared_.find(number); }
  void storeShared(int64_t number, std::any shared) override { shared_.store(number, std::move(shared)); }

  struct Found {
    std::string name;
    OdDbObjectId id;
  };
  OdDbDatabase& database_;
  FileForm form_;
  std::unique_ptr<DxfText> text_;
  mutable std::unordered_map<uint64_t, OdDbObjectId> redirected_;
  mutable Found last_[int(NameOf::kMlineStyle) + 1];  // names repeat from object to object
  mutable std::unordered_map<std::string, OdDbObjectId> names_[int(NameOf::kMlineStyle) + 1];
  mutable std::vector<Name> known_;
  struct Defined {
    std::map<OdString, OdString> names;  // those of the file, with the ones here
    std::set<OdString, LessNoCase> taken;
    std::map<OdString, int, LessNoCase> copies;  // so many are called alike
  };
  Defined defined_[int(NameOf::kMlineStyle) + 1];
  mutable SharedInFile shared_;
};
