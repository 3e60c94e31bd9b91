#include "database/files/read_ahead.h"

#include "database/database.h"
#include "database/files/dxf_classes.h"
#include "database/lone_thread.h"
#include "database/named_tables.h"

namespace {

constexpr std::string_view standardStyleName = "Standard";

// These read their groups without asking for anything but what the filer gives. A class that looks at other objects,
// at the working drawing or into a cache while it reads should not stand here: what opens an object is left to the
// reader.
bool standsAlone(const OdRxClass* type) {
  static const std::set<const OdRxClass*> classes = [] {
    std::set<const OdRxClass*> all;
    for (const wchar_t* name :
         {L"AcDbLine", L"AcDbCircle", L"AcDbArc", L"AcDbEllipse", L"AcDbPolyline", L"AcDbPoint", L"AcDbSpline",
          L"AcDbText", L"AcDbMText", L"AcDbSolid", L"AcDbTrace", L"AcDbFace", L"AcDbHatch", L"AcDbBlockReference"}) {
      all.insert(OdRxClass::find(name));
    }
    all.erase(nullptr);
    return all;
  }();
  return classes.contains(type);
}

// Knows the names that the reader has met. Whoever asks for more is left to the reader.
class LoneFiler final : public OdDbDxfFiler {
 public:
  explicit LoneFiler(const FileForm& form) : form_(form), text_(form.version, form.codePage) {
    setAnglesInDegrees(true);
  }
  void learn(const FileReader::Name& name) { names_[int(name.what)].emplace(name.name, name.id); }
  void take(std::span<DxfItem> items) {
    asksForMore_ = false;
    readFrom(items);
  }
  bool asksForMore() const { return asksForMore_; }

  OdDb::FilerType filerType() const override { return OdDb::kDxfFileFiler; }
  OdDb::DwgVersion dwgVersion() const override { return form_.version; }
  OdDbDatabase* database() const override { return asksForMore_ = true, nullptr; }

 private:
  OdString decodeText(std::string_view text) const override { return text_.decode(text); }
  OdDbObjectId findHandle(OdDbHandle handle) const override {
    asksForMore_ |= !handle.isNull();
    return {};
  }
  OdDbObjectId findName(NameOf what, std::string_view name) const override {
    const auto& known = names_[int(what)];
    const auto at = known.find(name);
    if (at != known.end()) return at->second;
    return asksForMore_ = true, OdDbObjectId();
  }

  const FileForm& form_;
  const DxfText text_;
  std::unordered_map<std::string_view, OdDbObjectId> names_[int(NameOf::kMlineStyle) + 1];
  mutable bool asksForMore_ = false;
};

}  // namespace

class ReadAhead::Worker {
 public:
  Worker(std::string_view data, const FileForm& form, OdDbObjectId standardStyle) : input_(data), filer_(form) {
    if (standardStyle) filer_.learn({NameOf::kTextStyle, standardStyleName, standardStyle});
  }

  size_t objectBehind(size_t place) { return input_.objectBehind(place); }

  void learn(const std::vector<FileReader::Name>& names, std::shared_ptr<const UsualGroups> usual) {
    for (; namesLearnt_ < names.size(); ++namesLearnt_) filer_.learn(names[namesLearnt_]);
    usual_ = std::move(usual);
  }

  void make(Piece& piece) {
    input_.goTo(piece.begin);
    const int damages = input_.damages();
    for (size_t at = piece.begin; at < piece.end && input_.next() && input_.damages() == damages;
         at = input_.nextPlace()) {
      if (auto object = read()) {
        piece.entities.push_back({at, input_.nextPlace(), headOf(input_.type(), input_.items()), std::move(object)});
      }
    }
  }

 private:
  // Many files leave out the style of a text when it is the standard one.
  static void nameStyle(std::vector<DxfItem>& items) {
    constexpr int style = 7;
    const auto marker = std::ranges::find_if(items, [](const DxfItem& item) {
      const std::string_view text = item.group == 100 ? std::string_view(item.text, item.length) : "";
      return text == "AcDbText" || text == "AcDbMText";
    });
    if (marker == items.end() || std::ranges::find(items, style, &DxfItem::group) != items.end()) return;
    DxfItem item;
    item.group = style, item.kind = DxfItem::kText;
    item.text = standardStyleName.data(), item.length = uint32_t(standardStyleName.size());
    items.insert(marker + 1, item);
  }

  std::unique_ptr<OdDbObject> read() {
    if (input_.type() == "TEXT" || input_.type() == "MTEXT") nameStyle(input_.items());
    const std::span<DxfItem> items = input_.items();
    const OdRxClass* type = classes_.find(input_.type(), items);
    if (!standsAlone(type)) return nullptr;
    // Extended data, attributes that follow and what belongs to a sheet need the drawing.
    constexpr int follow = 66, isOnSheet = 67;
    if (std::ranges::any_of(items, [](const DxfItem& item) {
          return item.group >= 1000 || item.group == follow || item.group == isOnSheet;
        })) {
      return nullptr;
    }
    std::unique_ptr<OdRxObject> made = type->create();
    auto object = castOwned<OdDbObject>(made);
    addHeight(items);
    filer_.take(items);
    if (!object || object->dxfInFields(filer_) != eOk || filer_.asksForMore()) return nullptr;
    const bool isAllRead = std::ranges::all_of(items, &DxfItem::wasRead);
    return isAllRead || usual_->has(type, items) ? std::move(object) : nullptr;
  }

  DxfInput input_;
  LoneFiler filer_;
  ClassFinder classes_;
  size_t namesLearnt_ = 0;
  std::shared_ptr<const UsualGroups> usual_;
};

ReadAhead::ReadAhead(const DxfInput& input, const FileReader& filer, const UsualGroups& usual)
    : data_(input.data()), form_(filer.form()), filer_(filer), usual_(usual), cutTo_(input.nextPlace()) {
  // Classes ask for it; what is found once is only looked at from then on.
  if (!filer.database()->getLinetypeByLayerId()) return;
  standardStyle_ = namedObject(*filer.database(), NameOf::kTextStyle, fromUtf8(standardStyleName), false);
  learn();
  constexpr unsigned most = 4;  // keep the reader busy
  const unsigned count = std::min(std::max(std::thread::hardware_concurrency(), 1u) - 1, most);
  mostPieces_ = 2 * count;
  try {
    while (threads_.size() < count) threads_.emplace_back([this] { work(); });
  } catch (const std::exception&) {  // no more threads, or no memory for them: fewer will do, or none
  }
}

ReadAhead::~ReadAhead() {
  {
    const std::lock_guard lock(mutex_);
    ends_ = true;
  }
  changed_.notify_all();
  for (std::thread& thread : threads_) thread.join();
}

void ReadAhead::learn() {
  const std::vector<FileReader::Name>& names = filer_.names();
  const std::lock_guard lock(mutex_);
  knownNames_.insert(knownNames_.end(), names.begin() + ptrdiff_t(knownNames_.size()), names.end());
  if (!knownUsual_ || knownUsual_->count() != usual_.count()) knownUsual_ = std::make_shared<UsualGroups>(usual_);
}

void ReadAhead::work() {
  try {
    makePieces();
  } catch (...) {  // no memory: the reader goes on alone
    const std::lock_guard lock(mutex_);
    cutTo_ = data_.size();
    changed_.notify_all();
  }
}

void ReadAhead::makePieces() {
  constexpr size_t size = 256 << 10;
  isLoneThread = true;
  Worker worker(data_, form_, standardStyle_);
  std::unique_lock lock(mutex_);
  while (true) {
    changed_.wait(lock, [&] { return ends_ || pieces_.size() < mostPieces_; });
    if (ends_ || cutTo_ >= data_.size()) return;
    worker.learn(knownNames_, knownUsual_);
    Piece& piece = pieces_.emplace_back();
    piece.begin = cutTo_;
    piece.end = cutTo_ = worker.objectBehind(cutTo_ + size);
    lock.unlock();
    try {
      worker.make(piece);
    } catch (...) {  // the reader meets the same when it comes to that place
    }
    lock.lock();
    piece.isDone = true;
    changed_.notify_all();
  }
}

void ReadAhead::goOnTo(size_t place) {
  learn();
  std::unique_lock lock(mutex_);
  while (true) {
    changed_.wait(lock, [&] { return pieces_.empty() ? cutTo_ >= data_.size() : pieces_.front().isDone; });
    piece_ = pieces_.empty() ? nullptr : &pieces_.front();
    next_ = 0;
    if (!piece_ || place < piece_->end) return;
    pieces_.pop_front();
    changed_.notify_all();
  }
}

MadeEntity* ReadAhead::take(size_t place) {
  if (threads_.empty()) return nullptr;
  if (!piece_ || place >= piece_->end) goOnTo(place);
  if (!piece_) return nullptr;
  std::vector<MadeEntity>& entities = piece_->entities;
  while (next_ < entities.size() && entities[next_].begin < place) ++next_;
  return next_ < entities.size() && entities[next_].begin == place ? &entities[next_++] : nullptr;
}
