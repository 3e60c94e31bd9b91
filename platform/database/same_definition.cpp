#include "database/same_definition.h"

#include "core/moved_file.h"
#include "core/spellings.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/draw_order.h"
#include "database/external_references.h"
#include "database/file_definition.h"
#include "database/followed_files.h"
#include "database/styles/dimension_style.h"
#include "database/telling.h"

std::unique_ptr<OdDbObject> (*withFieldCodes)(const OdDbObject& text, std::vector<OdDbObjectId>& objects) = nullptr;

namespace {

// Of multilines, multileaders and tables. Those of texts, dimensions and lines are records of tables.
bool isNamedStyle(OdDbObjectId id) {
  const auto object = open<OdDbObject>(id);
  const OdDbObjectId place = object ? object->ownerId() : OdDbObjectId();
  const OdDbDatabase* drawing = id.database();
  return place &&
         (place == drawing->getMLStyleDictionaryId(false) || place == drawing->getMLeaderStyleDictionaryId(false) ||
          place == drawing->getTableStyleDictionaryId(false));
}

// An object that was annotative once says that it no longer is: so does one that says nothing.
OdResBufList withoutFormerScales(OdResBufList data) {
  const auto isStart = [](const OdResBuf& item) { return item.type == 1001; };
  for (auto at = data.begin(); at != data.end();) {
    const auto end = std::find_if(at + 1, data.end(), isStart);
    const bool isScaling = isStart(*at) && at->text().starts_with(L"AcadAnno");
    const bool isOff = isScaling && end - at > 2 && end[-2].type == 1070 && !end[-2].integer();
    at = isOff ? data.erase(at, end) : end;
  }
  return data;
}

// One object, or the head of a block.
class Told final : public Telling {
 public:
  std::vector<OdDbObjectId> needed;

  void take(const OdDbObject& object) {
    numbers_.clear(), texts_.clear(), needed.clear();
    const auto* block = castTo<OdDbBlockTableRecord>(&object);
    block ? addHead(*block) : add(object);
  }
  bool operator==(const Told& other) const {
    const auto isSame = [](double a, double b) { return std::abs(a - b) <= 1e-9 * std::max(1.0, std::abs(a)); };
    return texts_ == other.texts_ && needed.size() == other.needed.size() &&
           std::ranges::equal(numbers_, other.numbers_, isSame);
  }

 private:
  void add(const OdDbObject& object) {
    // Neither the path to a file matters nor how it was seen last.
    const auto* file = dynamic_cast<const FileDefinition*>(&object);
    if (file && !object.layerId()) return wrString(2, file->part()), wrBool(280, file->isLoaded());
    path_ = file ? file->sourceFileName() : OdString();
    extension_ = object.extensionDictionary();
    const auto* settings = dynamic_cast<const DimensionSettings*>(&object);
    isStyled_ = settings && settings->dimensionStyle();
    if (isStyled_) addLook(*settings);
    const std::unique_ptr<OdDbObject> field = withFieldCodes ? withFieldCodes(object, needed) : nullptr;
    (field ? *field : object).dxfOutFields(*this);
    tellData(withoutFormerScales(isStyled_ ? object.OdDbObject::xData() : object.xData()));
    addExtension(object);
  }
  // The unit is noted by whoever brings a block into another drawing, and a description shows only in lists: R12 has
  // none. What a reference holds is up to its file, and whether that is loaded.
  void addHead(const OdDbBlockTableRecord& block) {
    if (block.isFromExternalReference())
      return wrBool(70, block.isUnloaded()), wrBool(71, block.isFromOverlayReference());
    wrPoint3d(10, block.origin()), wrBool(280, block.explodable()), wrInt32(281, block.blockScaling());
    tellData(withoutFormerScales(block.xData()));
    addExtension(block);
  }
  // What style and dimension say together: how they share it is another matter. Each program draws the lines of its
  // picture in its own way, so of that the text alone counts.
  void addLook(const DimensionSettings& settings) {
    for (size_t i = 0; i < size_t(Dim::kCount); ++i) look_.setValue(Dim(i), settings.value(Dim(i)));
    look_.dxfOutFields(*this);
    wrString(1, settings.misreadText());
  }
  // Fields count as part of their text, the draw order as that of the entities. What only other programs read is made
  // anew at each saving.
  void addExtension(const OdDbObject& object) {
    const auto extension = open<OdDbDictionary>(object.extensionDictionary());
    for (const auto& [name, id] : extension ? extension->entries() : std::vector<OdDbDictionary::Entry>()) {
      const bool isForOthers = name == L"ACAD_FIELD" || name == L"ACAD_XREC_ROUNDTRIP";
      if (isForOthers || id.objectClass() == OdDbSortentsTable::desc()) continue;
      writeString(3, name), needed.push_back(id);
    }
  }
  void need(OdDbObjectId id) override {
    if (id == extension_) return;
    isNamedStyle(id) ? writeString(2, nameOfObject(id)) : needed.push_back(id);
  }
  void writeName(int, OdDbObjectId id) override {
    const auto block = open<OdDbBlockTableRecord>(id);
    const bool isPicture = block && block->isAnonymous(), isStyle = id.objectClass() == OdDbDimStyleTableRecord::desc();
    if (isStyled_ && (isPicture || isStyle)) return;
    block && block->isFromExternalReference() ? need(id) : Telling::writeName(2, id);
  }
  void writeString(int group, std::wstring_view value) override {
    constexpr int name = 2;  // in any case, as R12 writes them
    const bool isHandle = group == 1005, isOfList = group == 102;
    const bool isDealtOut = group == name && value.starts_with(L'*');  // anew, whenever a picture is made
    const bool isPath = !path_.empty() && value == path_;
    if (isHandle || isOfList || isDealtOut || isPath) return;
    texts_.append(group == name ? seenOf(value).lower() : OdString(value)).append(1, L'\n');
  }
  void writeInteger(int group, int64_t value) override { writeDouble(group, double(value)); }
  void writeDouble(int group, double value) override { numbers_.insert(numbers_.end(), {double(group), value}); }
  void writePoint3d(int group, const OdGePoint3d& value) override {
    numbers_.insert(numbers_.end(), {double(group), value.x, value.y, value.z});
  }
  void writeBytes(int, std::span<const uint8_t> value) override {
    numbers_.insert(numbers_.end(), value.begin(), value.end());
  }
  void writePart(const OdDbObject& part) override { add(part); }

  std::vector<double> numbers_;
  OdString texts_, path_;
  OdDbObjectId extension_;
  OdDbDimStyleTableRecord look_;
  bool isStyled_ = false;
};

bool nameSameFile(OdDbObjectId one, OdDbObjectId other) {
  const OdString file = fileMeant(one), otherFile = fileMeant(other);
  return file.empty() || otherFile.empty() ? equalNoCase(fileName(storedPath(one)), fileName(storedPath(other)))
                                           : isSameFile(file, otherFile);
}

bool isReference(const OdDbObject& object) {
  const auto* block = castTo<OdDbBlockTableRecord>(&object);
  return block && block->isFromExternalReference();
}

}  // namespace

struct SameDefinitions::Texts {
  Told one, other;
};
SameDefinitions::SameDefinitions() : told_(std::make_unique<Texts>()) {}
SameDefinitions::~SameDefinitions() = default;

bool SameDefinitions::areSame(OdDbObjectId one, OdDbObjectId other) { return isSettledAs(placeOf(one, other)); }

bool SameDefinitions::areSame(const OdDbObject& one, const OdDbObject& other) {
  const size_t place = pairs_.size();
  pairs_.emplace_back(), ++compared_;
  if (!compare(place, one, other)) return false;
  return isSettledAs(place);
}

bool SameDefinitions::isSettledAs(size_t place) {
  for (; compared_ < pairs_.size(); ++compared_) {
    const auto one = open<OdDbObject>(pairs_[compared_].one), other = open<OdDbObject>(pairs_[compared_].other);
    if (one && other ? !compare(compared_, *one, *other) : one || other) spreadDifference(compared_);
  }
  return !pairs_[place].differs;
}

size_t SameDefinitions::placeOf(OdDbObjectId one, OdDbObjectId other) {
  const auto [known, isNew] = places_.try_emplace({one, other}, pairs_.size());
  if (isNew) pairs_.push_back({one, other, {}});
  return known->second;
}

bool SameDefinitions::compare(size_t place, const OdDbObject& one, const OdDbObject& other) {
  if (&one == &other) return true;
  const bool areReferences = isReference(one);
  if (one.isA() != other.isA() || areReferences != isReference(other)) return false;
  const auto* file = dynamic_cast<const FileDefinition*>(&one);
  const bool nameFiles = areReferences || (file && !file->sourceFileName().empty());
  if (nameFiles && !nameSameFile(one.objectId(), other.objectId())) return false;
  told_->one.take(one), told_->other.take(other);
  if (!(told_->one == told_->other)) return false;
  for (size_t i = 0; i < told_->one.needed.size(); ++i) {
    const size_t needed = placeOf(told_->one.needed[i], told_->other.needed[i]);
    if (pairs_[needed].differs) return false;
    pairs_[needed].neededBy.push_back(place);
  }
  if (areReferences || !castTo<OdDbBlockTableRecord>(&one)) return true;
  const auto isSame = [&](OdDbObjectId part, OdDbObjectId otherPart) {
    return compare(place, *open<OdDbObject>(part), *open<OdDbObject>(otherPart));
  };
  return std::ranges::equal(entitiesInDrawOrder(one.objectId()), entitiesInDrawOrder(other.objectId()), isSame);
}

void SameDefinitions::spreadDifference(size_t place) {
  for (std::vector<size_t> differ{place}; !differ.empty();) {
    Pair& pair = pairs_[differ.back()];
    differ.pop_back();
    if (!std::exchange(pair.differs, true)) differ.insert(differ.end(), pair.neededBy.begin(), pair.neededBy.end());
  }
}
