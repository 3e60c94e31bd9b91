// Reads standard .dwg files as a stream of objects.
#pragma once
#include <functional>

#include "database/files/dwg_file.h"
#include "database/files/group_stream.h"

class DwgInput final : public GroupInput {
 public:
  explicit DwgInput(std::string_view data);
  // Reads only the entities for whose number `isWanted` returns true, and all other objects.
  DwgInput(const DwgFile& file, const std::function<bool(uint32_t)>& isWanted);
  void readAllValues() { readsAllValues_ = true; }  // including those that DXF lacks
  bool isReadable() const { return file_->count() > 0; }
  int damagedPages() const { return file_->damagedPages(); }
  DwgClassNames classes() const { return file_->namesOfClasses(); }

  bool next() override;
  OdString place() const override;
  FileFormat format() const override { return FileFormat::kDwg; }
  uint64_t handleSeed() const override;
  std::string_view nextType() const override;

  std::unique_ptr<GroupInput> another() const override;
  size_t bytesLeft() const override;
  InputPlace nextPlace() const override { return at_ < order().size() ? InputPlace{0, at_} : endOfInput; }
  void goTo(InputPlace place) override { at_ = place.at; }
  InputPlace endOfPiece(InputPlace begin) override;

 private:
  using Order = std::vector<DwgFile::Entry>;
  DwgInput(std::shared_ptr<const DwgFile> file, std::shared_ptr<const Order> some)
      : file_(std::move(file)), some_(std::move(some)) {}
  const Order& order() const { return some_ ? *some_ : file_->order(); }
  void readHeader();
  void readSummary(DwgSource& source);
  void readClass(const DwgFileClass& one);
  void readTable(const DwgFile::Entry& entry);
  void readBlock(uint32_t record, uint32_t head);
  void readObject(const DwgFile::Entry& entry);
  void setName(size_t first, std::string_view name);
  void dropMaking(size_t first);
  void readUnknown(const DwgFrame& frame, const DwgFileType& type, DwgSource& source);
  void picture(const DwgFrame& frame);
  void bits(int sizeGroup, int group, BitInput from);

  std::shared_ptr<const DwgFile> file_;
  bool readsAllValues_ = false;
  std::shared_ptr<const Order> some_;  // null if all objects are read
  size_t at_ = 0;
  GroupList groups_{items_};
};
