// Measures changing, undoing and redoing many objects, and the memory that a drawing uses.
#include <chrono>
#include <cstdio>
#include <fstream>

#include "database/block_record.h"
#include "database/database.h"
#include "database/id_mapping.h"
#include "entities/line.h"

namespace {
double megabytes() {
  std::ifstream status("/proc/self/statm");
  size_t total = 0, resident = 0;
  status >> total >> resident;
  return double(resident) * 4096 / 1e6;
}

template <class Work>
void measure(const char* what, Work&& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  std::printf("%-28s %7.3f s   %7.0f MB\n", what, seconds, megabytes());
}
}  // namespace

int main(int argc, char** argv) {
  const int count = argc > 1 ? std::atoi(argv[1]) : 1'000'000;
  OdDbDatabase drawing;
  std::vector<OdDbObjectId> ids;
  ids.reserve(size_t(count));
  measure("append", [&] {
    drawing.beginStep(L"APPEND");
    auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
    for (int i = 0; i < count; ++i)
      ids.push_back(
          space->appendOdDbEntity(std::make_unique<OdDbLine>(OdGePoint3d(i, 0, 0), OdGePoint3d(i, 1, 0)))->objectId());
    drawing.endStep();
  });
  const int moved = std::min(count, 100'000);
  const OdGeMatrix3d shift = OdGeMatrix3d::translation({1, 0, 0});
  const auto move = [&] {
    drawing.beginStep(L"MOVE");
    for (int i = 0; i < moved; ++i) open<OdDbLine>(ids[size_t(i)], OdDb::kForWrite)->transformBy(shift);
    drawing.endStep();
  };
  measure("move 100,000", move);
  measure("undo", [&] { drawing.undoSteps(1); });
  measure("redo", [&] { drawing.redoSteps(1); });
  measure("erase 100,000", [&] {
    drawing.beginStep(L"ERASE");
    for (int i = 0; i < moved; ++i) open<OdDbLine>(ids[size_t(i)], OdDb::kForWrite)->erase();
    drawing.endStep();
  });
  measure("undo", [&] { drawing.undoSteps(1); });
  measure("change one, 1000 times", [&] {
    for (int i = 0; i < 1000; ++i) {
      drawing.beginStep(L"ONE");
      open<OdDbLine>(ids[0], OdDb::kForWrite)->transformBy(shift);
      drawing.endStep();
      drawing.undoSteps(1);
    }
  });
  measure("copy 100,000", [&] {
    drawing.beginStep(L"COPY");
    OdDbIdMapping mapping;
    drawing.deepCloneObjects({ids.begin(), ids.begin() + moved}, drawing.getModelSpaceId(), mapping);
    drawing.endStep();
  });
  measure("undo", [&] { drawing.undoSteps(1); });
  std::unique_ptr<OdDbDatabase> other;
  measure("all into a new drawing", [&] { other = drawing.wblock(); });
  other.reset();
  measure("open for read, all", [&] {
    for (OdDbObjectId id : ids) open<OdDbLine>(id);
  });
}
