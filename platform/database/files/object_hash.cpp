#include "database/files/object_hash.h"

#include "database/files/file_filer.h"

namespace {

class GroupHasher final : public GroupOutput {
 public:
  size_t hash() const { return std::hash<std::string>()(all_); }

 private:
  void add(int group, const void* value, size_t size) {
    all_.append(reinterpret_cast<const char*>(&group), sizeof group);
    all_.append(static_cast<const char*>(value), size);
  }
  void text(int group, std::wstring_view value) override { add(group, value.data(), value.size() * sizeof(wchar_t)); }
  void word(int group, std::string_view value) override { add(group, value.data(), value.size()); }
  void integer(int group, int64_t value) override { add(group, &value, sizeof value); }
  void real(int group, double value) override { add(group, &value, sizeof value); }
  void point(int group, const double* axes, int count) override { add(group, axes, size_t(count) * sizeof *axes); }
  void handle(int group, uint64_t value) override { add(group, &value, sizeof value); }
  void bytes(int group, std::span<const uint8_t> value) override { add(group, value.data(), value.size()); }

  std::string all_;
};

}  // namespace

size_t hashOf(const OdDbObject& object) {
  GroupHasher groups;
  FileWriter(*object.database(), groups, {OdDb::k2018, FileFormat::kNative, {}}).writeObject(object);
  return groups.hash();
}
