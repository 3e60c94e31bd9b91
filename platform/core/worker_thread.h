// Some worker threads create objects while the main thread changes the drawing. Objects of the drawing and fonts are
// reserved for the main thread: requireMainThread() throws when a worker uses them. Not in the child process that saves
// the user's work after such a thread has crashed.
#pragma once
#include "core/child_process.h"
#include "core/result.h"

inline constinit thread_local bool isWorkerThread = false;
inline void requireMainThread() {
  if (isWorkerThread && !isChildProcess()) throw OdError(eNotApplicable);
}
