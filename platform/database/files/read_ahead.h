// Entities of a large file, made on other threads while the reader puts those before them into the drawing.
//
// The file is cut into pieces, each read by one thread. A thread makes only entities that need nothing of the drawing
// but names that the reader has met before; it never touches the drawing itself. The reader asks at each place of the
// file for what is made there, puts it in, and reads the rest as if it were alone. So neither order nor handles, nor
// what is told of damages, depend on the threads, and a place that was cut wrongly is never asked for.
#pragma once
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "database/files/file_filer.h"
#include "database/files/foreign_groups.h"
#include "database/object.h"

struct MadeEntity {
  InputPlace begin, end;  // its place in the file, and that of the next object
  ObjectHead head;
  std::unique_ptr<OdDbObject> object;
  OdResBufList xData;     // still to be set
  bool isPart;            // of the entity before it: a vertex, an attribute
};

class ReadAhead {
 public:
  // Learns from the two readers as they go on. Small files aren't worth it.
  ReadAhead(const GroupInput& input, const FileReader& filer, const UsualGroups& usual);
  ~ReadAhead();
  ReadAhead(const ReadAhead&) = delete;
  // Null: what begins there is the reader's. The places only grow.
  MadeEntity* take(InputPlace place);

  // Those of the tables, which come before the entities: all threads look them up here.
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
  InputPlace cutTo_;
  bool ends_ = false;
  std::vector<FileReader::Name> knownNames_;
  std::shared_ptr<const UsualGroups> knownUsual_;

  Piece* piece_ = nullptr;  // that the reader is at
  size_t next_ = 0;         // of its entities
  std::vector<std::unique_ptr<Worker>> workers_;
  std::vector<std::thread> threads_;
};
