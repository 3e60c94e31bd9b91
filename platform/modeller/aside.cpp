/*
 * Builds shapes in forked child processes, so that work which crashes or hangs costs the caller
 * only its own result. The child turns the shape or the failure into text with a leading "+" or
 * "-", writes it into a pipe and exits, and the parent reads the text and rebuilds the shape. A
 * single job reports failure by an exception. With several jobs, the children are all started
 * before the first answer is awaited, and a failed job leaves a null shape.
 */
#include <fcntl.h>
#include <unistd.h>
#include <BinTools.hxx>

#include <sstream>

#include "core/child_process.h"
#include "modeller/model_body.h"

// The first letter of the answer tells whether a shape or a reason follows.
static std::string answerOf(const std::function<TopoDS_Shape()>& work) {
  try {
    const TopoDS_Shape made = work();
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

struct Helper {
  pid_t process;
  int answer;
};

static Helper started(double seconds, const std::function<TopoDS_Shape()>& work) {
  int ends[2];
  if (pipe2(ends, O_CLOEXEC) != 0) throw Standard_Failure("no pipe");
  const pid_t child = fork();
  if (child < 0) {
    close(ends[0]), close(ends[1]);
    throw Standard_Failure("no process");
  }
  if (child == 0) {
    workAside(unsigned(seconds) + 5);  // nothing of the parent is written or closed
    const std::string answer = answerOf(work);
    // A pipe may take only part of a long answer at once, so writing goes on from where it
    // stopped.
    for (size_t at = 0; at < answer.size();) {
      const ssize_t count = write(ends[1], answer.data() + at, answer.size() - at);
      if (count <= 0) break;
      at += size_t(count);
    }
    _exit(0);
  }
  // While the parent held this end open, the pipe would never report its end, even after the child
  // had exited.
  close(ends[1]);
  return {child, ends[0]};
}

static TopoDS_Shape madeBy(const Helper& helper, double seconds) {
  std::string answer;
  if (!readChild(helper.process, helper.answer, seconds, answer)) throw Standard_Failure("took too long");
  // A finished child has written at least the first letter, so no text at all means that it died
  // early.
  if (answer.empty()) throw Standard_Failure("broke down");
  if (answer[0] == '-') throw Standard_Failure(answer.c_str() + 1);
  std::istringstream in(answer.substr(1));
  TopoDS_Shape shape;
  BinTools::Read(shape, in);
  return shape;
}

TopoDS_Shape tryAside(double seconds, const std::function<TopoDS_Shape()>& work) {
  return madeBy(started(seconds, work), seconds);
}

std::vector<TopoDS_Shape> tryAllAside(double seconds, const std::vector<std::function<TopoDS_Shape()>>& works) {
  std::vector<std::optional<Helper>> helpers;
  for (const auto& work : works) {
    try {
      helpers.push_back(started(seconds, work));
    } catch (const Standard_Failure&) {
      // The empty entry keeps helpers[i] in step with works[i].
      helpers.push_back({});
    }
  }
  std::vector<TopoDS_Shape> made(works.size());
  for (size_t i = 0; i < works.size(); ++i) {
    try {
      if (helpers[i]) made[i] = madeBy(*helpers[i], seconds);
    } catch (const Standard_Failure&) {
    }
  }
  return made;
}
