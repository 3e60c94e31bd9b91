/*
 * Runs shape-building jobs in forked child processes and gathers their results as text. The jobs
 * are split into contiguous ranges, one for each child, which sends its answers in order, with the
 * length before the text. The parent polls the pipes, files the answers by job number, kills a
 * child that takes too long or breaks down, and gives the rest of its range to a new one. After
 * the first second it also splits long ranges while fewer children run than allowed. Texts become
 * shapes only at the end, where a single job throws its failure and one of several leaves a null
 * shape.
 */
#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>
#include <BinTools.hxx>

#include <chrono>
#include <cstring>
#include <list>
#include <sstream>
#include <thread>

#include "core/child_process.h"
#include "core/user_break.h"
#include "modeller/model_body.h"

namespace {

using Clock = std::chrono::steady_clock;
using Works = std::function<TopoDS_Shape(size_t)>;

// Serialises the result for the parent process: "+" and the shape, or "-" and the error.
std::string answerOf(const Works& work, size_t i) {
  // Both kinds of failure become text, so the child can go on with its next job.
  try {
    const TopoDS_Shape made = work(i);
    if (made.IsNull()) return "-nothing made";
    std::ostringstream out;
    BinTools::Write(made, out);
    return "+" + out.str();
  } catch (const Standard_Failure& failure) {
    return std::string("-") + failure.DynamicType()->Name() + " " + failure.GetMessageString();
  } catch (const std::exception& failure) {
    return std::string("-") + failure.what();
  }
}

TopoDS_Shape shapeIn(const std::string& answer) {
  // The parent records an empty text for a child that ended without answering.
  if (answer.empty()) throw Standard_Failure("broke down");
  if (answer[0] == '-') throw Standard_Failure(answer.c_str() + 1);
  std::istringstream in(answer.substr(1));
  TopoDS_Shape shape;
  BinTools::Read(shape, in);
  return shape;
}

bool writeAll(int pipe, std::string_view text) {
  // A pipe may accept only part of the text, so the rest is offered again until nothing is left.
  while (!text.empty()) {
    const ssize_t count = write(pipe, text.data(), text.size());
    if (count <= 0) return false;
    text.remove_prefix(size_t(count));
  }
  return true;
}

// Runs jobs in child processes. Each result is sent as soon as it is ready, so that a job that hangs doesn't delay the
// others, and an idle process can take over jobs that another one hasn't begun.
class ChildProcessPool {
 public:
  // Inside a child process Esc isn't watched, whatever the caller asks for.
  ChildProcessPool(double seconds, size_t count, const Works& work, bool endsWithEsc)
      : seconds_(seconds), work_(work), endsWithEsc_(endsWithEsc && !isChildProcess()), answers_(count) {}
  // Children are still running here after Esc or an exception; they are killed and reaped.
  ~ChildProcessPool() {
    while (!helpers_.empty()) end(helpers_.begin());
  }
  ChildProcessPool(const ChildProcessPool&) = delete;

  // Can be called only once, as the answers are moved out. The argument is the smallest number of
  // jobs worth a process of its own and must not be zero: 10 jobs with fewest 4 make two ranges, 0
  // to 4 and 5 to 9, if the machine has two or more threads.
  std::vector<std::string> answers(size_t fewest) {
    const size_t count = answers_.size(), most = std::clamp(std::thread::hardware_concurrency(), 1u, 8u),
                 parts = std::clamp<size_t>(count / fewest, 1, most);
    for (size_t part = 0; part < parts; ++part) start(count * part / parts, count * (part + 1) / parts);
    const Clock::time_point begin = Clock::now();
    while (!helpers_.empty()) {
      const bool isQuiet = !listen();
      const double waited = secondsSince(begin);
      if (endsWithEsc_ && isEscTyped()) {
        // Answers that have already arrived are kept; only the open jobs are marked.
        for (const Helper& helper : helpers_)
          for (size_t i = helper.next; i < helper.end; ++i) answers_[i] = "-ended by Esc";
        break;
      }
      if (waited < 1) continue;
      if (endsWithEsc_ && isQuiet && reportLongWork) reportLongWork();
      if (helpers_.size() < most) share();
    }
    return std::move(answers_);
  }

 private:
  struct Helper {
    pid_t process;
    int pipe;
    // Jobs next to end - 1 are still open, and next is the one being worked on.
    size_t next, end;
    Clock::time_point since = Clock::now();  // start of the current job
    double usedBefore = 0;                   // CPU seconds used before the current job
    // Bytes received that don't yet make up a whole answer.
    std::string written = {};
  };
  using Place = std::list<Helper>::iterator;

  static double secondsSince(Clock::time_point time) {
    return std::chrono::duration<double>(Clock::now() - time).count();
  }

  static double secondsUsedBy(pid_t process) {
    clockid_t clock;
    timespec used{};
    // If the clock can't be read the result is 0, and then only the longer limit on waiting can
    // end the job.
    if (clock_getcpuclockid(process, &clock) == 0) clock_gettime(clock, &used);
    return double(used.tv_sec) + double(used.tv_nsec) * 1e-9;
  }

  // On a busy machine a job may take longer without using more CPU time. Nor does a process use CPU time while it waits
  // for its own children.
  static constexpr double mostWaits = 4;
  // With a limit of 10 seconds, a job is given up after 10 seconds if it has used more than 9
  // seconds of CPU time, and after 40 seconds in any case.
  bool isTooSlow(const Helper& helper) const {
    const double waited = secondsSince(helper.since);
    return waited > seconds_ &&
           (waited > mostWaits * seconds_ || secondsUsedBy(helper.process) - helper.usedBefore > 0.9 * seconds_);
  }

  void start(size_t from, size_t until) {
    if (from == until) return;
    // If no process can be started, the whole range fails with the same reason.
    const auto fail = [&](const char* reason) { std::fill_n(answers_.begin() + long(from), until - from, reason); };
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) return fail("-no pipe");
    const bool isNested = isChildProcess();
    const pid_t child = fork();
    if (child < 0) {
      close(ends[0]);
      close(ends[1]);
      return fail("-no process");
    }
    if (child == 0) {
      if (isNested) prctl(PR_SET_PDEATHSIG, SIGKILL);  // children end together with their parent
      // Longer than the parent's own limit, so that the parent normally decides first: 45 seconds
      // against 40 for a limit of 10.
      const unsigned patience = unsigned(mostWaits * seconds_) + 5;
      becomeChildProcess(patience);          // exits without flushing or closing anything of the parent
      constexpr int answers = STDIN_FILENO;  // enterSandbox() leaves this descriptor open
      dup2(ends[1], answers);
      for (size_t i = from; i < until; ++i) {
        // Set anew for each job, so the time doesn't add up over the range.
        alarm(patience);
        const std::string answer = answerOf(work_, i);
        const uint64_t size = answer.size();
        if (!writeAll(answers, {reinterpret_cast<const char*>(&size), sizeof size}) || !writeAll(answers, answer))
          break;
      }
      _exit(0);
    }
    // Closed before the next fork, so that no later child inherits it. Otherwise the pipe wouldn't
    // report its end when this child dies.
    close(ends[1]);
    helpers_.push_back({child, ends[0], from, until});
  }

  void end(Place helper) {
    close(helper->pipe);
    // The kill must come before the wait, which would otherwise last as long as a hanging job.
    kill(helper->process, SIGKILL);
    while (waitpid(helper->process, nullptr, 0) < 0 && errno == EINTR) {
    }
    helpers_.erase(helper);
  }

  // Records a failure for the current job and restarts the remaining ones in a new process.
  void giveUp(Place helper, const char* answer) {
    answers_[helper->next] = answer;
    // Copied first, because end() erases the helper. If job 5 of a range up to 9 fails, a new
    // process gets 6 to 9.
    const size_t from = helper->next + 1, until = helper->end;
    end(helper);
    start(from, until);
  }

  // Waits for results; false if there were none.
  bool listen() {
    constexpr double pause = 0.15;  // interval for checking Esc
    double wait = pause;
    std::vector<pollfd> pipes;
    for (const Helper& helper : helpers_) {
      pipes.push_back({helper.pipe, POLLIN, 0});
      // Wakes up when the next job reaches its limit. A job already past it but short of CPU time
      // is looked at again at each pause.
      if (const double left = seconds_ - secondsSince(helper.since); left > 0) wait = std::min(wait, left);
    }
    const bool isAny = poll(pipes.data(), pipes.size(), std::max(0, int(wait * 1000) + 1)) > 0;
    auto pipe = pipes.begin();
    // Counts along the pipes, not the helpers, because giving up a job may append a new helper
    // that wasn't polled.
    for (Place helper = helpers_.begin(); pipe != pipes.end(); ++pipe) {
      // Steps on before the helper is handled, as it may be erased.
      const Place one = helper++;
      // A closed pipe also sets revents, so the death of a child is noticed by reading.
      if (isAny && pipe->revents) {
        read(one);
      } else if (isTooSlow(*one)) {
        giveUp(one, "-took too long");
      }
    }
    return isAny;
  }

  void read(Place helper) {
    char buffer[1 << 16];
    const ssize_t count = ::read(helper->pipe, buffer, sizeof buffer);
    if (count < 0 && errno == EINTR) return;
    // The pipe ended or failed while jobs were open, so the child broke down on the current one.
    if (count <= 0) return giveUp(helper, "");
    std::string& written = helper->written;
    written.append(buffer, size_t(count));
    size_t at = 0;
    // Takes out whole answers only. If 40 bytes have come of two answers with 10 and 20 bytes, the
    // first uses 18 with its length, and the other 22 wait for the missing 6.
    for (uint64_t size; written.size() - at >= sizeof size && helper->next < helper->end;) {
      memcpy(&size, written.data() + at, sizeof size);
      if (written.size() - at - sizeof size < size) break;
      answers_[helper->next++] = written.substr(at + sizeof size, size);
      at += sizeof size + size;
      helper->since = Clock::now();
      helper->usedBefore = secondsUsedBy(helper->process);
    }
    written.erase(0, at);
    // This also stops a child whose later jobs were given away, though it may already have begun
    // them.
    if (helper->next == helper->end) end(helper);
  }

  // Splits the longest queue: a new process gets the second half of it.
  void share() {
    const Place longest = std::ranges::max_element(helpers_, {}, [](const Helper& h) { return h.end - h.next; });
    // The list may have become empty during listen(), and a current job can't be handed over.
    if (longest == helpers_.end() || longest->end - longest->next < 2) return;
    // With jobs 2 to 8 open, from is 9 - 3 = 6: the old process keeps 2 to 5, and the new one gets
    // 6 to 8.
    const size_t until = longest->end, from = until - (until - longest->next) / 2;
    // The old child isn't told of this; read() takes no answers from it beyond the new end.
    longest->end = from;
    start(from, until);
  }

  const double seconds_;
  // Only a reference, so the function must outlive the pool.
  const Works& work_;
  const bool endsWithEsc_;
  std::vector<std::string> answers_;
  // In a list, places stay valid while other helpers are added or erased.
  std::list<Helper> helpers_;
};

}  // namespace

TopoDS_Shape runInChildProcess(double seconds, const std::function<TopoDS_Shape()>& work, bool endsWithEsc) {
  const Works works = [&](size_t) { return work(); };
  return shapeIn(ChildProcessPool(seconds, 1, works, endsWithEsc).answers(1)[0]);
}

std::vector<TopoDS_Shape> runEachInChildProcess(double seconds, size_t count, size_t fewest,
                                                const std::function<TopoDS_Shape(size_t)>& work, bool endsWithEsc) {
  std::vector<TopoDS_Shape> made(count);
  if (!count) return made;
  const std::vector<std::string> answers = ChildProcessPool(seconds, count, work, endsWithEsc).answers(fewest);
  for (size_t i = 0; i < count; ++i) {
    try {
      made[i] = shapeIn(answers[i]);
    } catch (const Standard_Failure&) {
    }
  }
  return made;
}
