/*
 * Reads picture files on other threads, a few at a time. readAside() queues a picture;
 * takeThoseWithReadPictures() removes finished ones, returns the images that wait for them and
 * starts more.
 */
#include "images/read_aside.h"

#include <list>

#include "graphics/image_file.h"

// It outlives the program: a disk that doesn't answer holds up nobody who closes it.
static std::list<std::shared_ptr<PictureBeingRead>>& waiting() {
  // Never destroyed, because the last future of a std::async call waits for its thread.
  static auto& pictures = *new std::list<std::shared_ptr<PictureBeingRead>>;
  return pictures;
}

ReadPicture readPicture(const OdString& path) {
  const auto read = std::make_shared<Pixels>();
  ImageInfo info;
  if (path.empty() || !loadImage(path, *read, info)) return {};
  return {read, info.depth == 1};
}

void PictureBeingRead::begin() {
  // The thread works on its own copy of the path.
  read_ = std::async(std::launch::async, [path = path_] { return readPicture(path); });
}

static void beginMore() {
  constexpr int atOnce = 3;  // each takes twice its pixels meanwhile
  // A count of 1 means that only this list still holds it.
  waiting().remove_if([](const auto& one) { return !one->isBegun() && one.use_count() == 1; });
  // Finished pictures count too until they are taken.
  auto begun = std::ranges::count_if(waiting(), [](const auto& one) { return one->isBegun(); });
  for (const auto& one : waiting())
    if (begun < atOnce && !one->isBegun()) one->begin(), ++begun;
}

std::shared_ptr<PictureBeingRead> readAside(const OdString& path) {
  const auto picture = std::make_shared<PictureBeingRead>(path);
  waiting().push_back(picture);
  beginMore();
  return picture;
}

bool arePicturesBeingRead() { return !waiting().empty(); }

std::set<OdDbObjectId> takeThoseWithReadPictures() {
  std::set<OdDbObjectId> ids;
  waiting().remove_if([&](const auto& one) { return one->isDone() && (ids.merge(one->askedBy), true); });
  beginMore();
  return ids;
}
