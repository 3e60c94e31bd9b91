#include "images/background_loading.h"

#include <list>
#include <map>

#include "core/file_version.h"
#include "core/memory_budget.h"
#include "core/path.h"
#include "core/thread_lock.h"
#include "graphics/image_file.h"

// Never destroyed, so that a disk that doesn't respond can't delay the end of the program.
static std::list<std::shared_ptr<LoadingPicture>>& waiting() {
  static auto& pictures = *new std::list<std::shared_ptr<LoadingPicture>>;
  return pictures;
}

namespace {

// Pictures that are shown in any open drawing, for sharing them instead of reading the file again.
class PicturesInUse {
 public:
  ReadPicture find(const OdString& path, const std::string& version) {
    const std::lock_guard lock(mutex_);
    const auto known = all_.find(path);
    if (known == all_.end() || known->second.version != version) return {};
    return {known->second.pixels.lock(), known->second.info};
  }
  void add(const OdString& path, const std::string& version, const ReadPicture& picture) {
    const std::lock_guard lock(mutex_);
    std::erase_if(all_, [](const auto& one) { return one.second.pixels.expired(); });
    all_[path] = {version, picture.pixels, picture.info};
  }
  void forget(const OdString& path) {
    const std::lock_guard lock(mutex_);
    all_.erase(path);
  }

 private:
  struct InUse {
    std::string version;
    std::weak_ptr<const Pixels> pixels;
    ImageInfo info;
  };
  ThreadLock<> mutex_;
  std::map<OdString, InUse> all_;
};

PicturesInUse& inUse() {
  static auto& pictures = *new PicturesInUse;  // never destroyed, because threads may outlive static objects
  return pictures;
}

constexpr int atOnce = 3;

// The reader program transfers the pixels, so for a moment two copies exist.
double memoryToRead(double pixels) { return 2 * sizeof(uint32_t) * std::min(pixels, mostPixels); }

ThreadLock oneByOne;  // held while memory suffices for only one picture

ThreadLock guard;
std::set<OdString> withoutMemory;

}  // namespace

void noteWithoutMemory(const OdString& file) {
  const std::lock_guard lock(guard);
  withoutMemory.insert(file);
}
std::set<OdString> takeFilesWithoutMemory() {
  const std::lock_guard lock(guard);
  return std::exchange(withoutMemory, {});
}

ReadPicture readPicture(const OdString& path) {
  if (!fileExists(path)) return {};
  const std::string version = fileVersion(path);
  if (const ReadPicture known = inUse().find(path, version); known.pixels) return known;
  std::unique_lock alone(oneByOne, std::defer_lock);
  ImageInfo info;
  if (availableMemory() < atOnce * memoryToRead(mostPixels)) {
    alone.lock();
    int width, height;
    if (readImageInfo(path, width, height, info) && availableMemory() < memoryToRead(double(width) * height)) {
      noteWithoutMemory(path);
      return ReadPicture();
    }
  }
  Pixels pixels;
  if (!loadImage(path, pixels, info)) return {};
  info.isCutOff = isPictureCutOff(path);
  std::string bytes;
  // Keep the compressed file unless it is larger than the pixels. The limit also skips data appended to the image.
  if (info.format == L"jpeg" && !info.quarterTurns) readFilePart(path, 0, pixels.argb.size() * sizeof(uint32_t), bytes);
  const bool isSame = fileVersion(path) == version;
  const ReadPicture read{withJpegFile(std::move(pixels), isSame ? bytes : ""), info};
  inUse().add(path, version, read);
  return read;
}

void reloadPicture(const OdString& path) { inUse().forget(path); }

void LoadingPicture::begin() {
  read_ = std::async(std::launch::async, [path = path_] { return readPicture(path); });
}

void loadMoreInBackground() {
  waiting().remove_if([](const auto& one) { return !one->isStarted() && one.use_count() == 1; });
  auto begun = std::ranges::count_if(waiting(), [](const auto& one) { return one->isStarted() && !one->isDone(); });
  for (const auto& one : waiting())
    if (begun < atOnce && !one->isStarted()) {
      one->begin();
      ++begun;
    }
}

std::shared_ptr<LoadingPicture> loadInBackground(const OdString& path) {
  const auto picture = std::make_shared<LoadingPicture>(path);
  waiting().push_back(picture);
  loadMoreInBackground();
  return picture;
}

bool arePicturesBeingRead() { return !waiting().empty(); }

std::set<OdDbObjectId> takeObjectsWithLoadedPictures() {
  std::set<OdDbObjectId> ids;
  waiting().remove_if([&](const auto& one) {
    if (!one->isDone()) return false;
    ids.merge(one->askedBy.take());
    return true;
  });
  loadMoreInBackground();
  return ids;
}
