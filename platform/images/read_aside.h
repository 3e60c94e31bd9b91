// Picture files that other threads read, while a window shows the drawing without them.
#pragma once
#include <future>
#include <set>

#include "database/lasting_id.h"
#include "graphics/pixels.h"

struct ReadPicture {
  std::shared_ptr<const Pixels> pixels;  // null: it can't be read
  bool isBitonal = false;
};
ReadPicture readPicture(const OdString& path);  // right here; at once when somebody shows it
void readPictureAnew(const OdString& path);     // next time, whoever shows it

// Pictures for which there is not enough memory show their frames. Whoever leaves one out says so.
void noteWithoutMemory(const OdString& file);
std::set<OdString> takeThoseWithoutMemory();  // since the last call

class PictureBeingRead {
 public:
  explicit PictureBeingRead(const OdString& path) : path_(path) {}
  void begin();
  bool isBegun() const { return read_.valid(); }
  bool isDone() const { return isBegun() && read_.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }
  const ReadPicture& picture() const { return read_.get(); }

  LastingIds askedBy;  // the images that are to be drawn again

 private:
  const OdString path_;
  std::shared_future<ReadPicture> read_;
};

// Some are read at a time. One that nobody holds any more when its turn comes is left out.
std::shared_ptr<PictureBeingRead> readAside(const OdString& path);
void readMoreAside();  // whoever waits for several calls it now and then
bool arePicturesBeingRead();
std::set<OdDbObjectId> takeThoseWithReadPictures();  // since the last call
