#include "automatic_backup.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/timerfd.h>
#include <sys/wait.h>
#include <unistd.h>

#include <condition_variable>

#include "between_commands.h"
#include "core/cancellation.h"
#include "core/child_process.h"
#include "core/displayed_path.h"
#include "core/file_time.h"
#include "core/find_files.h"
#include "core/memory_budget.h"
#include "core/path.h"
#include "core/profile.h"
#include "core/translation.h"
#include "core/variables.h"
#include "database/database.h"
#include "database/filer.h"
#include "database/files/drawing_files.h"
#include "database/followed_files.h"
#include "database/known_file.h"
#include "database/undoable_state.h"
#include "database/unrecorded.h"
#include "drawings.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/session.h"
#include "long_waits.h"
#include "main_window.h"
#include "signals.h"
#include "text_editor.h"
#include "windows/dialog.h"
#include "windows/message_loop.h"

namespace {

AutomaticBackup* keeper = nullptr;
constexpr int fewSeconds = 2;

// Each copy has a note file with size, date and path of the original file.
OdString noteOf(const OdString& copy) { return copy + L".from"; }

// Negative if another running program holds the lock.
int lockNote(const OdString& copy) {
  const int file = open(nativePath(noteOf(copy)).c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
  if (file >= 0 && flock(file, LOCK_EX | LOCK_NB) == 0) return file;
  if (file >= 0) close(file);
  return -1;
}

void removeCopy(const OdString& path) {
  removeFile(path);
  removeFile(noteOf(path));
}

KvApDocument* documentOf(const OdDbDatabase* drawing) {
  for (const auto& document : kvDocManagerPtr()->documents())
    if (document->database() == drawing) return document.get();
  return nullptr;
}

// The text in the editor, which isn't part of the drawing yet.
OdString textWrittenIn(const KvApDocument* document) {
  const bool isWritten = TextEditor::hasUnsavedText() && document == kvDocManagerPtr()->curDocument();
  return isWritten ? TextEditor::current()->text() : OdString();
}

// Runs in a child process, which may change the drawing. Relative paths refer to the folder of the original file.
bool write(const KvApDocument* document, const OdString& path) {
  OdDbDatabase& drawing = *document->database();
  umask(077);
  revertToConsistent(drawing);
  if (!textWrittenIn(document).empty()) TextEditor::current()->putIntoDrawing();
  const WithoutTemporaryChanges whole;
  const MovedDrawing moved(drawing, knownFile(drawing).stamp.path);
  return savePacked(drawing, path) == eOk;
}

// Also returns in a copy of this process: see between_commands.h.
int startWriter(const OdDbDatabase* drawing, const OdString& path) {
  const int writer = fork();
  if (writer != 0) return writer;
  constexpr unsigned mostSeconds = 600;
  becomeChildProcess(mostSeconds, true);
  limitToReservedMemory();
  KvApDocument* const document = documentOf(drawing);
  const bool isNeeded = document && (hasUnsavedWork(document) || !textWrittenIn(document).empty());
  if (!isNeeded) _exit(0);
  const auto work = [=] { return int(!write(document, path)); };
  if (document == kvDocManagerPtr()->curDocument())
    runBetweenCommands(work);
  else
    _exit(work());
  return 0;
}

void noteWholeDrawings() {
  if (signals().hungUp) return;  // the signal has interrupted a command
  for (const auto& document : kvDocManagerPtr()->documents()) markConsistent(*document->database());
}

}  // namespace

AutomaticBackup* AutomaticBackup::current() { return keeper; }

AutomaticBackup::AutomaticBackup()
    : folder_(folderOfUnsavedWork()), timer_(timerfd_create(CLOCK_MONOTONIC, TFD_NONBLOCK | TFD_CLOEXEC)) {
  createFolder(folder_);
  chmod(nativePath(folder_).c_str(), 0700);
  takeOver();
  keeper = this;
  constexpr timespec some{fewSeconds, 0};
  const itimerspec often{some, some};
  timerfd_settime(timer_, 0, &often, nullptr);
  watchInput(timer_, [this] { everyFewSeconds(); });
  kvedRegisterOnIdleWinMsg(noteWholeDrawings);
  sigset_t all, before;  // signals are handled by the main thread
  sigfillset(&all);
  pthread_sigmask(SIG_BLOCK, &all, &before);
  watcher_ = std::jthread([this](const std::stop_token& end) { copyWhileStuck(end); });
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
}

AutomaticBackup::~AutomaticBackup() {
  keeper = nullptr;
  watcher_ = {};
  allowCancelling(false);
  unwatchInput(timer_);
  kvedRemoveOnIdleWinMsg(noteWholeDrawings);
  close(timer_);
  while (!copies_.empty()) forget(copies_.begin()->first);
}

// Makes the copies of ended programs visible to the user.
void AutomaticBackup::takeOver() {
  for (const OdString& copy : findFiles(joinPath(folder_, L".*.dwg"))) {
    const int lock = lockNote(copy);
    if (lock < 0) continue;
    const OdString left = freePath(joinPath(folder_, fileName(copy).substr(1)));
    removeFile(noteOf(left));  // may be left from a copy that the user has deleted
    if (moveFile(copy, left)) moveFile(noteOf(copy), noteOf(left));
    close(lock);
  }
  OdString names;
  for (const OdString& file : findFiles(joinPath(folder_, L"*.dwg"))) {
    FileStatus status;
    if (fileName(file).starts_with(L'.') || !fileStatus(file, status)) continue;
    const OdString origin = originalOf(file).path;
    names += L"\n  " + fileTimeText(status.modified) + L"  " + fileName(file) +
             (origin.empty() ? L"" : L" (" + displayedPath(origin) + L")");
  }
  isOffered_ = !names.empty();
  if (isOffered_)
    kvutPrintf(Text{0, L"\nUnsaved work was recovered in %s:%s\nUse OPEN to restore it."}, displayedPath(folder_),
               names);
}

OdString AutomaticBackup::folderToOffer() { return std::exchange(isOffered_, false) ? folder_ : OdString(); }

OdString AutomaticBackup::find(const OdString& name) {
  const OdString path = joinPath(folderOfUnsavedWork(), name);
  return fileName(name) == name && fileExists(path) ? path : OdString();
}

FileStamp AutomaticBackup::originalOf(const OdString& copy) {
  std::string note;
  FileStamp original;
  if (!readFile(noteOf(copy), note)) return original;
  const size_t line = std::min(note.find('\n'), note.size());
  original.sizeAndDate = note.substr(0, line);
  original.path = fromUtf8(note.substr(std::min(line + 1, note.size())));
  return original;
}

void AutomaticBackup::removeLeftOver(const OdString& path) { removeCopy(path); }

// Reserves the name in advance, since the program may hang later.
AutomaticBackup::Copy& AutomaticBackup::copyOf(const KvApDocument* document) {
  Copy& copy = copies_[document->database()];
  if (copy.lock >= 0) return copy;
  constexpr size_t longest = 200;  // in bytes; file names are limited to 255
  OdString name = withoutExtension(document->title());
  while (utf8(name).size() > longest) name.pop_back();
  for (int i = 1; copy.lock < 0 && i < 100; ++i) {
    copy.path = joinPath(folder_, L"." + name + (i > 1 ? formatText(L" %d", i) : OdString()) + L".dwg");
    copy.lock = fileExists(copy.path) ? -1 : lockNote(copy.path);
  }
  const FileStamp& original = knownFile(*document->database()).stamp;
  const std::string note = original.sizeAndDate + '\n' + utf8(original.path);
  if (copy.lock >= 0 && ftruncate(copy.lock, 0) == 0) std::ignore = write(copy.lock, note.data(), note.size());
  return copy;
}

void AutomaticBackup::reportFailedCopy() {
  if (session().isBusy() || std::exchange(isFailureTold_, true)) return;
  kvutPrintf(Text{0, L"\nUnsaved work cannot be backed up to %s. The disk may be full."}, displayedPath(folder_));
  kvedPostCommandPrompt();
}

void AutomaticBackup::everyFewSeconds() {
  uint64_t count;
  if (read(timer_, &count, sizeof count) < 0) return;
  ++answers_;
  allowCancelling(false);
  const InBackground background;
  const int every = 60 * shortVariable(L"SAVETIME"), passed = fewSeconds * int(count);
  if (every > 0 && (seconds_ += passed) >= every) {
    seconds_ = 0;
    saveWindowState();
    saveProfile();
  }
  const std::lock_guard lock(guard_);
  for (const auto& document : kvDocManagerPtr()->documents()) {
    Copy& copy = copyOf(document.get());
    int status = 0;
    rusage used = {};
    const pid_t ended = copy.writer > 0 ? wait4(copy.writer, &status, WNOHANG, &used) : -1;
    if (ended == 0) continue;
    copy.writer = 0;
    if (ended > 0) copy.rest = std::max(copy.rest, 5 * double(used.ru_utime.tv_sec + used.ru_stime.tv_sec));
    if (ended > 0 && status) {
      copy.holds = {};
      reportFailedCopy();
    }
    if ((copy.rest -= passed) <= 0 && every > 0) copyIfChanged(document.get(), copy);
    if (isChildProcess()) return;
  }
}

void AutomaticBackup::copyIfChanged(KvApDocument* document, Copy& copy) {
  const std::pair now(changeCount(document), textWrittenIn(document));
  if (copy.holds == now || !(hasUnsavedWork(document) || !now.second.empty())) return;
  if (copy.lock < 0) return reportFailedCopy();
  const auto start = std::chrono::steady_clock::now();
  copy.writer = startWriter(document->database(), copy.path);
  // Forking blocks the program: limit this to a thousandth of the time.
  copy.rest = 1000 * std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  if (copy.writer > 0) copy.holds = now;
}

// Makes copies while the program hangs, so that nothing is lost if the user kills it. From then on Esc can cancel long
// commands (core/cancellation.h).
void AutomaticBackup::copyWhileStuck(const std::stop_token& end) {
  std::mutex mutex;
  std::unique_lock lock(mutex);
  std::condition_variable_any wait;
  unsigned heard = 0, copied = 0;
  while (!wait.wait_for(lock, end, std::chrono::seconds(2 * fewSeconds), [&] { return end.stop_requested(); })) {
    const unsigned now = answers_;
    if (std::exchange(heard, now) != now) continue;
    const std::lock_guard guard(guard_);
    if (std::exchange(copied, now) != now)
      for (auto& [drawing, copy] : copies_)
        if (copy.writer <= 0 && copy.lock >= 0) {
          copy.writer = startWriter(drawing, copy.path);
          copy.holds = {};
        }
    allowCancelling(answers_ == now);
  }
}

void AutomaticBackup::forget(const OdDbDatabase* drawing) {
  const std::lock_guard lock(guard_);
  const auto copy = copies_.find(drawing);
  if (copy == copies_.end()) return;
  if (const int writer = copy->second.writer; writer > 0) {
    kill(writer, SIGKILL);
    waitpid(writer, nullptr, 0);
  }
  removeCopy(copy->second.path);
  if (copy->second.lock >= 0) close(copy->second.lock);
  copies_.erase(copy);
}

OdString AutomaticBackup::keep() {
  OdString lost;
  const std::lock_guard lock(guard_);
  std::vector<std::pair<KvApDocument*, Copy>> kept;
  for (const auto& document : kvDocManagerPtr()->documents()) {
    if (!hasUnsavedWork(document.get()) && textWrittenIn(document.get()).empty()) continue;
    Copy& copy = copyOf(document.get());
    if (copy.writer > 0) waitpid(copy.writer, nullptr, 0);
    if (copy.lock >= 0) copy.writer = startWriter(document->database(), copy.path);
    if (isChildProcess()) return {};
    kept.emplace_back(document.get(), copy);
    copies_.erase(document->database());
  }
  for (const auto& [document, copy] : kept) {
    int status = 1;
    if (copy.writer > 0) waitpid(copy.writer, &status, 0);
    if (status) lost += (lost.empty() ? L"" : L", ") + document->title();
    if (copy.lock >= 0) close(copy.lock);
  }
  if (lost.empty()) return {};
  return formatText(Text{0, L"Unsaved work was lost because %s is not writable: %s"}, displayedPath(folder_), lost);
}
