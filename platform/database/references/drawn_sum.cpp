#include <future>
#include <unordered_map>

#include "core/file_version.h"
#include "core/path.h"
#include "database/dictionary.h"
#include "database/draw_order.h"
#include "database/files/support_files.h"
#include "database/layout.h"
#include "database/references/inside.h"
#include "database/styles/layer_record.h"
#include "database/telling.h"

namespace {
// What objects tell of themselves and of what they need.
class Sum final : public Telling {
 public:
  void add(OdDbObjectId id) {
    tell(id);
    for (; told_ < needed_.size(); ++told_) tell(needed_[told_]);
  }
  std::string sum() {
    std::string all;
    for (std::future<std::string>& part : parts_) all += part.get();
    return sha256(all + text_);
  }

 private:
  void tell(OdDbObjectId id) {
    if (const auto object = open<OdDbObject>(id)) tell(*object);
  }
  void tell(const OdDbObject& object) {
    // References don't show how a sheet is plotted, nor when a table was brought up to date.
    if (castTo<OdDbLayout>(&object) || object.isA()->dxfName() == L"DATALINK") return;
    writeString(0, object.isA()->name());
    namesFile_ = isFileDefinition(object.isA()) ? object.database() : nullptr;
    object.dxfOutFields(*this);
    const auto* block = castTo<OdDbBlockTableRecord>(&object);
    for (OdDbObjectId id : block ? entitiesInDrawOrder(block->objectId()) : OdDbObjectIdArray()) tell(id);
    tellData(object.xData());
    if (object.extensionDictionary()) need(object.extensionDictionary());
  }
  // Its place in the list says which one is meant: that is the same after each saving.
  void need(OdDbObjectId id) override {
    const auto [place, isNew] = places_.try_emplace(id, needed_.size());
    if (isNew) needed_.push_back(id);
    writeInteger(0, int64_t(place->second));
  }
  void put(int group, const void* bytes, size_t size) {
    const uint32_t head[] = {uint32_t(group), uint32_t(size)};  // a text can't pass for what follows it
    text_.append(reinterpret_cast<const char*>(head), sizeof head).append(static_cast<const char*>(bytes), size);
    constexpr size_t much = 1 << 20;
    if (text_.size() > much) parts_.push_back(std::async(sha256, text_)), text_.clear();
  }
  void writeString(int group, std::wstring_view value) override {
    constexpr int name = 2;
    if (group == name && value.starts_with(L'*')) return;  // that of a block is another one whenever it is made anew
    const OdString path = namesFile_ ? pathWhenSaved(OdString(value), *namesFile_) : OdString();
    if (namesFile_) value = path;
    put(group, value.data(), value.size() * sizeof(wchar_t));
  }
  void writeInteger(int group, int64_t value) override { put(group, &value, sizeof value); }
  void writeDouble(int group, double value) override { put(group, &value, sizeof value); }
  void writePoint3d(int group, const OdGePoint3d& value) override {
    const double all[] = {value.x, value.y, value.z};
    put(group, all, sizeof all);
  }
  void writeBytes(int group, std::span<const uint8_t> value) override { put(group, value.data(), value.size()); }
  void writePart(const OdDbObject& part) override { tell(part); }

  std::vector<std::future<std::string>> parts_;  // of what was told before
  std::string text_;
  const OdDbDatabase* namesFile_ = nullptr;  // that of a picture or a page
  std::vector<OdDbObjectId> needed_;         // each once, however many need it
  std::unordered_map<OdDbObjectId, size_t> places_;
  size_t told_ = 0;  // of these
};
}  // namespace

using namespace references;

std::string sumOfDrawn(const OdDbDatabase& file) {
  std::map<std::pair<OdString, OdString>, OdDbObjectId> records;  // tables have them in any order
  const auto note = [&](OdDbObjectId id) {
    records.emplace(std::pair(id.objectClass()->name(), nameOfObject(id)), id);
  };
  for (OdDbObjectId id : file.getLayerTable()->newIterator())
    if (isSetHere(*open<OdDbLayerTableRecord>(id))) note(id);  // the others of its references are as in their files
  for (OdDbObjectId id : ownSymbols(file)) note(id);
  Sum all;
  for (const auto& [name, id] : records) all.add(id);
  for (OdDbObjectId id : referencesOf(file)) {
    const auto block = open<OdDbBlockTableRecord>(id);
    all.wrString(2, block->getName()), all.wrString(1, fileName(block->pathName()));
    all.wrBool(70, block->isUnloaded()), all.wrBool(71, block->isFromOverlayReference());
  }
  all.wrPoint3d(10, file.insbase()), all.wrInt32(70, int32_t(file.insunits()));
  all.add(file.getModelSpaceId());
  return all.sum();
}
