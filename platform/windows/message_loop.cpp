#include "windows/message_loop.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <chrono>
#include <deque>
#include <mutex>

namespace {

struct Loop {
  std::mutex lock;  // guards the work that other threads hand over
  std::deque<std::function<void()>> work;
  int wakeUp = eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC);

  std::map<int, std::function<void()>> inputs;
  std::vector<MessageFilter> filters;
  std::vector<MessageWatcher> watchers;
  std::vector<IdleFunction> idle;
  std::array<bool, 256> keys{};
};

Loop& loop() {
  static Loop loop;
  return loop;
}

bool runHandedWork() {
  std::function<void()> work;
  {
    std::lock_guard guard(loop().lock);
    if (loop().work.empty()) return false;
    work = std::move(loop().work.front());
    loop().work.pop_front();
  }
  work();
  return true;
}

bool deliverOne() { return runHandedWork(); }

// Until another thread calls, an input has something to read, or the time is over; -1 = no limit.
void wait(int milliseconds) {
  std::vector<pollfd> files{{loop().wakeUp, POLLIN, 0}};
  for (const auto& input : loop().inputs) files.push_back({input.first, POLLIN, 0});
  if (poll(files.data(), files.size(), milliseconds) <= 0) return;
  uint64_t count;
  if (files[0].revents && read(loop().wakeUp, &count, sizeof count) < 0) return;
  for (size_t i = 1; i < files.size(); ++i) {
    auto input = loop().inputs.find(files[i].fd);  // an earlier one may have removed it
    if (files[i].revents && input != loop().inputs.end()) std::function<void()>(input->second)();
  }
}

template <class T>
int add(std::vector<T>& list, T function) {
  if (!function || std::find(list.begin(), list.end(), function) != list.end()) return 0;
  list.push_back(function);
  return 1;
}

template <class T>
int remove(std::vector<T>& list, T function) {
  std::erase(list, function);
  return 1;
}

}  // namespace

void pumpMessages(const std::function<bool()>& done, const std::function<bool()>& whenIdle) {
  bool idleRan = false;
  while (!done()) {
    if (deliverOne()) {
      idleRan = false;
      continue;
    }
    if (!idleRan) {
      idleRan = true;
      for (IdleFunction function : std::vector(loop().idle)) function();
      continue;
    }
    if (whenIdle && whenIdle()) {
      idleRan = false;
      continue;
    }
    wait(-1);
  }
}

void pumpWaitingMessages() {
  while (deliverOne()) {
  }
}

void watchInput(int fileDescriptor, std::function<void()> ready) { loop().inputs[fileDescriptor] = std::move(ready); }
void unwatchInput(int fileDescriptor) { loop().inputs.erase(fileDescriptor); }

void runLater(std::function<void()> work) {
  {
    std::lock_guard guard(loop().lock);
    loop().work.push_back(std::move(work));
  }
  const uint64_t one = 1;
  if (write(loop().wakeUp, &one, sizeof one) < 0) return;  // full counter: the loop is awake anyway
}

void setKeyState(int key, bool down) {
  if (key >= 0 && key < 256) loop().keys[size_t(key)] = down;
}
short GetAsyncKeyState(int key) { return key >= 0 && key < 256 && loop().keys[size_t(key)] ? short(0x8000) : 0; }
short GetKeyState(int key) { return GetAsyncKeyState(key); }

int kvedRegisterFilterWinMsg(MessageFilter f) { return add(loop().filters, f); }
int kvedRemoveFilterWinMsg(MessageFilter f) { return remove(loop().filters, f); }
int kvedRegisterWatchWinMsg(MessageWatcher f) { return add(loop().watchers, f); }
int kvedRemoveWatchWinMsg(MessageWatcher f) { return remove(loop().watchers, f); }
int kvedRegisterOnIdleWinMsg(IdleFunction f) { return add(loop().idle, f); }
int kvedRemoveOnIdleWinMsg(IdleFunction f) { return remove(loop().idle, f); }

namespace {
using Clock = std::chrono::steady_clock;
const Clock::time_point started = Clock::now();
bool virtualTime = false;
DWORD now = 0;
}  // namespace

DWORD GetTickCount() {
  if (virtualTime) return now;
  return DWORD(std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - started).count());
}

void useVirtualTime(bool on) {
  now = GetTickCount();
  virtualTime = on;
}

void advanceTime(int milliseconds) { now += DWORD(milliseconds); }
