#include "core/missing_files.h"

#include <atomic>
#include <utility>

#include "core/moved_file.h"
#include "core/path.h"
#include "core/short_list.h"
#include "core/thread_lock.h"
#include "core/translation.h"

static std::atomic<int> rounds = 1;

int searchRound() { return rounds; }
void beginSearchRound() { ++rounds; }

// Drawings are drawn on several threads.
static ThreadLock guard;
static std::set<OdString> drawnWithout, drawnFrom, ofOtherSize, lostLayers, unasked;
static ReadFiles readFiles;

template <class Note>
static void add(std::set<Note>& notes, const OdString& file, Note note) {
  if (file.empty()) return;
  const std::lock_guard lock(guard);
  notes.insert(std::move(note));
}
template <class Note>
static std::set<Note> take(std::set<Note>& notes) {
  const std::lock_guard lock(guard);
  return std::exchange(notes, {});
}

void noteDrawnWithout(const OdString& file) { add(drawnWithout, file, file); }
std::set<OdString> takeDrawnWithout() { return take(drawnWithout); }

void noteDrawnFrom(const OdString& file) { add(drawnFrom, file, file); }
std::set<OdString> takeDrawnFrom() { return take(drawnFrom); }

void noteRead(const OdString& file, const Work& by) { add(readFiles, file, {by, file}); }
ReadFiles takeRead() { return take(readFiles); }
void forgetReadBelow(const OdString& folder) {
  const std::lock_guard lock(guard);
  std::erase_if(readFiles, [&](const auto& one) { return isBelow(one.second, folder); });
}

void noteOtherSize(const OdString& file, const OdString& before, const OdString& now) {
  const std::lock_guard lock(guard);
  ofOtherSize.insert(formatText(L"%s (%s → %s)", fileName(file), before, now));
}
void noteLostLayer(const OdString& file, const OdString& layer) {
  const std::lock_guard lock(guard);
  lostLayers.insert(formatText(L"%s (%s)", fileName(file), layer));
}
void noteUnasked(const OdString& machine) {
  static std::set<OdString> known;
  const std::lock_guard lock(guard);
  if (known.insert(machine).second) unasked.insert(machine);
}
bool tellChangedFiles() {
  std::unique_lock lock(guard);
  const std::set<OdString> machines = std::exchange(unasked, {});
  const std::set<OdString> sizes = std::exchange(ofOtherSize, {}), layers = std::exchange(lostLayers, {});
  lock.unlock();
  const auto tell = [](const Text& text, const std::set<OdString>& files) {
    if (!files.empty()) kvutPrintf(text, shortList({files.begin(), files.end()}));
  };
  tell({0, L"\nThese files have another size now and may no longer fit their places: %s"}, sizes);
  tell({0, L"\nThese files no longer have layers that are off here, and may show what was on them: %s"}, layers);
  tell({0,
        L"\nFiles on these machines weren't looked for, since they would hear of it: %s. Type or choose a path there "
        L"to have it looked for."},
       machines);
  return !sizes.empty() || !layers.empty() || !machines.empty();
}
