// Creates the entities of a large file on worker threads, while the reader adds earlier ones to the drawing.
//
// The file is divided into pieces, each read by one thread. Threads never access the drawing; they only create entities
// that need nothing from it but names that the reader has already resolved. At each position of the file the reader
// calls take(), adds the entity that was created for it, or else reads the object itself. So order, handles and
// reported damage don't depend on the threads, and entities from a piece that was cut at a wrong position are never
// used.
#pragma once
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "database/files/file_filer.h"
#include "database/files/foreign_groups.h"
#include "database/object.h"

struct MadeEntity {
  InputPlace begin, end;  // its position in the file, and that of the next object
  ObjectHead head;
  std::unique_ptr<OdDbObject> object;
  OdResBufList xData;  // not set yet: needs the drawing
  bool isPart;         // a vertex or attribute of the entity before it
};

class ReadAhead {
 public:
  // Copies from these readers what the threads need as reading proceeds. Does nothing for small files.
  ReadAhead(const GroupInput& input, const FileReader& filer, const UsualGroups& usual);
  ~ReadAhead();
  ReadAhead(const ReadAhead&) = delete;
  // Returns the entity that was created for this position. Null: the caller has to read the object there itself.
  // Positions must increase.
  MadeEntity* take(InputPlace place);

  // Records of the symbol tables, which precede the entities in the file. Read by all threads.
  struct Records {
    std::unordered_map<uint64_t, OdDbObjectId> byHandle;
    std::unordered_map<std::string_view, OdDbObjectId> byName[int(NameOf::kMlineStyle) + 1];
  };

 private:
  struct Piece {
    InputPlace begin, end;
    bool isDone = false;
    std::vector<MadeEntity> entities;
  };
  class Worker;
  void learnRecords(const FileReader& filer);
  void learn();
  void work(Worker& worker);
  void makePieces(Worker& worker);
  void goOnTo(InputPlace place);

  const FileForm form_;
  const FileReader& filer_;
  const UsualGroups& usual_;
  Records records_;
  size_t mostPieces_ = 0;

  std::mutex mutex_;  // for what follows; a piece that is done belongs to the reader
  std::condition_variable hasRoom_, isDone_;  // for the threads, for the reader
  std::deque<Piece> pieces_;  // in the order of the file; few, so that the threads hear what the reader has met
  std::vector<std::vector<MadeEntity>> spare_;  // empty ones, whose memory the next pieces use
  InputPlace cutTo_;
  bool ends_ = false;
  std::vector<FileReader::Name> knownNames_;
  std::shared_ptr<const UsualGroups> knownUsual_;

  Piece* piece_ = nullptr;  // the one that the reader is taking entities from
  size_t next_ = 0;         // index of the next entity in it
  std::vector<std::unique_ptr<Worker>> workers_;
  std::vector<std::thread> threads_;
};
