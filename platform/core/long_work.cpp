#include "core/long_work.h"

#include "core/user_break.h"

bool LongWork::isCancelled() {
  const Clock::time_point now = Clock::now();
  if (now < next_) return false;
  if (isEscTyped()) return true;  // check Esc first: reportLongWork() lets windows consume it
  if (now - start_ > std::chrono::seconds(1) && reportLongWork) reportLongWork();
  next_ = Clock::now() + betweenLooks;
  return false;
}
