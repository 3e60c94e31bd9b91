#include "core/missing_files.h"

#include <atomic>
#include <utility>

#include "core/thread_lock.h"

static std::atomic<int> rounds = 1;

int searchRound() { return rounds; }
void beginSearchRound() { ++rounds; }

// Guarded by a lock, since drawings are rendered on several threads.
static ThreadLock guard;
static std::set<OdString> drawnWithout;

void noteMissingFile(const OdString& file) {
  if (file.empty()) return;
  const std::lock_guard lock(guard);
  drawnWithout.insert(file);
}

std::set<OdString> takeMissingFiles() {
  const std::lock_guard lock(guard);
  return std::exchange(drawnWithout, {});
}
