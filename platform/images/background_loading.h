// Reads image files in background threads, while windows already show the drawing.
#pragma once
#include <future>
#include <set>

#include "database/lasting_id.h"
#include "graphics/image_file.h"

struct ReadPicture {
  std::shared_ptr<const Pixels> pixels;  // null if unreadable
  ImageInfo info;
};
ReadPicture readPicture(const OdString& path);  // synchronously; uses the shared copy if there is one
void reloadPicture(const OdString& path);       // the next reading ignores the shared copy

// Images that don't fit into memory are drawn as frames. Callers that omit one report it here.
void noteWithoutMemory(const OdString& file);
std::set<OdString> takeFilesWithoutMemory();  // since the last call

class LoadingPicture {
 public:
  explicit LoadingPicture(const OdString& path) : path_(path) {}
  void begin();
  bool isStarted() const { return read_.valid(); }
  bool isDone() const { return isStarted() && read_.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }
  const ReadPicture& picture() const { return read_.get(); }

  LastingIds askedBy;  // images to redraw

 private:
  const OdString path_;
  std::shared_future<ReadPicture> read_;
};

// Queues a file; several are read at the same time. Queued files that nobody refers to any more are skipped.
std::shared_ptr<LoadingPicture> loadInBackground(const OdString& path);
void loadMoreInBackground();  // starts queued ones; call it regularly while waiting
bool arePicturesBeingRead();
std::set<OdDbObjectId> takeObjectsWithLoadedPictures();  // since the last call
