// Some threads make objects while another one works on the drawing. What that one alone may use throws there: objects of
// the drawing, and fonts. Not in the process that saves the user's work when such a thread has crashed.
#pragma once
#include "core/child_process.h"
#include "core/result.h"

inline constinit thread_local bool isLoneThread = false;
inline void refuseLoneThread() {
  if (isLoneThread && !isAside()) throw OdError(eNotApplicable);
}
