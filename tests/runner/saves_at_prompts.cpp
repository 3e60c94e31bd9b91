/*
 * Forks copies of the test process at the prompts of a running command and compares the drawings
 * they save. One copy cancels the command first, one saves in the middle of it, and one was forked
 * before the command started and answers only when asked. Each sends its drawing as lines of text
 * through a pipe, and the original process appends the differences to a report and goes on with
 * the test. SavesAtPrompts::take() drives this, as it is called for each line to type.
 */
#include "saves_at_prompts.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <fstream>
#include <optional>
#include <regex>
#include <set>
#include <sstream>

#include "core/child_process.h"
#include "core/path.h"
#include "database/database.h"
#include "database/files/drawing_files.h"
#include "database/header_variables.h"
#include "database/undoable_state.h"
#include "editor/command_run.h"
#include "editor/document.h"
#include "editor/session.h"
#include "host/between_commands.h"
#include "object_line.h"

namespace {

using Contents = std::multiset<std::string>;
constexpr unsigned mostSeconds = 60;

// All objects and variables, one per line.
std::string contentsOf(const OdDbDatabase& drawing) {
  // Left out, so that a change in these variables alone isn't reported as a difference.
  static const std::set<OdString> changing = {
      L"EXTMIN",     L"EXTMAX",      L"PEXTMIN",         L"PEXTMAX",   L"TDCREATE",  L"TDUPDATE",       L"TDINDWG",
      L"TDUSRTIMER", L"LASTSAVEDBY", L"FINGERPRINTGUID", L"TDUCREATE", L"TDUUPDATE", L"FOLDERWHENSAVED"};
  std::string all;
  const auto add = [&](std::string line) {
    // heard() splits the text at line breaks, so each object has to stay on one line.
    std::ranges::replace(line, '\n', ' ');
    all += line + '\n';
  };
  for (OdDbObjectId id : drawing.objectIds()) add(objectLine(id));
  for (const HeaderVariable& variable : headerVariables()) {
    OdResBuf value;
    if (!changing.contains(variable.name) && drawing.headerVar(variable.name, value))
      add("$" + utf8(variable.name) + " " + variableValue(value));
  }
  return all;
}

std::string savedNow() {
  KvApDocument& document = *kvDocManagerPtr()->curDocument();
  const OdString path = joinPath(currentFolder(), L"saved at prompt.dwg");
  // A failure becomes the only line of the contents and so shows up in the comparison.
  if (savePacked(*document.database(), path) != eOk) return "can't be saved\n";
  auto& read = *new OdDbDatabase(false);  // never deleted: the process ends
  return readDrawingFile(read, path) == eOk ? contentsOf(read) : "can't be read\n";
}

// A fork of this process, which ends the command in another way and reports what the drawing contains afterwards.
class Twin {
 public:
  // Both processes return from here, and isHere() tells them apart. The child has process_ 0 and
  // keeps the writing end, ends[1]; the parent keeps the reading end, ends[0]. If the pipe can't
  // be made, process_ stays -1 and nothing is forked.
  Twin() {
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) return;
    fflush(nullptr);
    process_ = fork();
    pipe_ = ends[process_ ? 0 : 1];
    close(ends[process_ ? 1 : 0]);
    if (isHere()) alarm(mostSeconds);
  }
  bool isHere() const { return process_ == 0; }
  [[noreturn]] void tell() const {
    const std::string text = savedNow();
    // A pipe may take only a part of the text at once.
    for (size_t at = 0; at < text.size();) {
      const ssize_t count = write(pipe_, text.data() + at, text.size() - at);
      if (count <= 0) break;
      at += size_t(count);
    }
    _exit(0);
  }
  Contents heard() const {
    std::string text;
    readChild(process_, pipe_, mostSeconds, text);
    std::istringstream lines(text);
    Contents contents;
    for (std::string line; std::getline(lines, line);) contents.insert(line);
    return contents;
  }

 private:
  pid_t process_ = -1;
  int pipe_ = -1;
};

// The set algorithms need sorted input, which a multiset provides. Equal lines count separately:
// {a, a} without {a} leaves one a.
template <class Join>
Contents joined(const Contents& one, const Contents& other, Join join) {
  Contents all;
  join(one, other, std::inserter(all, all.end()));
  return all;
}

// Whether a question has come up less than three times. The counts are shared by all test processes.
bool isNew(const std::string& question) {
  constexpr size_t most = 1 << 20;
  // Shared anonymous memory stays common after a fork, so a count raised in one process is seen by
  // the others.
  static auto* const counts =
      static_cast<unsigned char*>(mmap(nullptr, most, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
  // Questions with the same remainder share a count, so a few may be tried less often.
  unsigned char& count = counts[std::hash<std::string>()(question) % most];
  // Stops at 3, so the byte can't overflow.
  return count < 3 && ++count;
}
[[maybe_unused]] const bool isShared = isNew("");  // made before the tests start

class SavesAtPrompts {
 public:
  SavesAtPrompts(const std::string& test, TakeLine next, const std::string& folder)
      : test_(test), next_(std::move(next)), report_(folder + "/" + std::to_string(getpid())) {}

  bool take(std::string& line) {
    // A cancelled twin asks for no more lines, as that would run the checks of the test in it.
    if (rest_.empty() && !cancelled_ && !next_(rest_)) return false;
    const bool isBusy = session().isBusy() && kvDocManagerPtr()->curDocument();
    // This also returns in the cancelled twin, with cancelled_ set, so the next test has to come
    // after it.
    if (isBusy && !cancelled_ && isNew(question())) compare();
    if (cancelled_) {
      if (!isBusy) cancelled_->tell();
      line = "^C";
      return true;
    }
    if (!isBusy) noteStart();
    // Splits lines with several simple answers.
    static const std::regex plain("[-@<*.,\\w]+( [-@<*.,\\w]+)+");
    const bool isSplit =
        isBusy && session().currentInput().wanted() == AnswerEnd::kBlank && std::regex_match(rest_, plain);
    // With "5,5 @3<90 c" waiting, this gives "5,5", and the next calls give "@3<90" and "c". The
    // blank between them is dropped below.
    line = rest_.substr(0, isSplit ? rest_.find(' ') : rest_.npos);
    rest_.erase(0, line.size() + isSplit);
    return true;
  }

 private:
  static std::string question() {
    std::string all;
    for (const RunningCommand& command : session().running) all += utf8(command.name) + " ";
    std::string prompt = utf8(OdString(shownPrompt()).trim());
    std::ranges::replace(prompt, '\n', ' ');
    return all + "\t" + prompt;
  }

  // A fork waits at the last prompt between commands, in case the drawing as it was then is needed.
  void noteStart() {
    start_.reset();
    // The previous twin, if it still waits, reads the end of the pipe and exits.
    if (request_ >= 0) close(request_);
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) return;
    waiting_ = Twin();
    // If the twin kept its own copy of the writing end, its read() would never see the end of the
    // pipe.
    close(ends[waiting_->isHere() ? 1 : 0]);
    request_ = ends[1];
    char wanted;
    if (waiting_->isHere()) read(ends[0], &wanted, 1) == 1 ? waiting_->tell() : _exit(0);
  }

  void compare() {
    const Twin cancelled;
    // Back in take(), this twin types ^C until no command runs, and then saves.
    if (cancelled.isHere()) return void(cancelled_ = cancelled);
    const Contents after = cancelled.heard();
    const Twin saved;
    if (saved.isHere()) {
      becomeChildProcess(mostSeconds);
      return runBetweenCommands([saved]() -> int { saved.tell(); });
    }
    const Contents now = saved.heard();
    // The waiting twin can answer only once, so its contents are kept for the later prompts of the
    // same command.
    if (!start_ && waiting_ && write(request_, "", 1) == 1) start_ = waiting_->heard();
    const Contents start = start_.value_or(after);
    const Contents known = joined(start, after, std::ranges::set_union);
    // If the drawing had A at the start, has A and C after cancelling, and has only B now, then B
    // is "begun", A is "lost" and C is "later".
    note("begun", joined(now, known, std::ranges::set_difference));
    note("lost", joined(joined(start, after, std::ranges::set_intersection), now, std::ranges::set_difference));
    note("later", joined(after, joined(start, now, std::ranges::set_union), std::ranges::set_difference));
    // Written even without differences, so that the report shows how many prompts were compared.
    std::ofstream(report_, std::ios::app) << "tried\n";
  }
  void note(const char* kind, const Contents& lines) const {
    std::ofstream report(report_, std::ios::app);
    for (const std::string& line : lines)
      report << kind << '\t' << question() << '\t' << test_ << '\t' << line.substr(0, 300) << '\n';
  }

  const std::string test_;
  const TakeLine next_;
  const std::string report_;
  std::string rest_;
  std::optional<Twin> cancelled_, waiting_;
  std::optional<Contents> start_;
  int request_ = -1;
};

}  // namespace

TakeLine savingAtPrompts(const std::string& test, TakeLine next) {
  const char* folder = getenv("SAVES_AT_PROMPTS");
  if (!folder) return next;
  // Copies of the returned function have to share one state, such as the rest of a split line.
  const auto saves = std::make_shared<SavesAtPrompts>(test, std::move(next), folder);
  return [saves](std::string& line) { return saves->take(line); };
}
