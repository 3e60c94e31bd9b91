// Coroutine for work that is done in steps. The caller decides when to resume it and may abandon it at any step.
#pragma once
#include <coroutine>
#include <exception>
#include <utility>

class ResumableTask {
 public:
  enum Pause { pause };
  struct promise_type {
    ResumableTask get_return_object() {
      return ResumableTask(std::coroutine_handle<promise_type>::from_promise(*this));
    }
    std::suspend_always initial_suspend() noexcept { return {}; }
    std::suspend_always final_suspend() noexcept { return {}; }
    std::suspend_always yield_value(Pause) noexcept { return {}; }
    void return_void() noexcept {}
    void unhandled_exception() noexcept { failure = std::current_exception(); }
    std::exception_ptr failure;
  };

  ResumableTask() = default;  // nothing to do
  ResumableTask(ResumableTask&& other) noexcept : work_(std::exchange(other.work_, nullptr)) {}
  ResumableTask& operator=(ResumableTask&& other) noexcept {
    std::swap(work_, other.work_);
    return *this;
  }
  ~ResumableTask() {
    if (work_) work_.destroy();
  }

  bool next() {  // false when everything is done
    if (!work_ || work_.done()) return false;
    work_.resume();
    if (work_.promise().failure) std::rethrow_exception(std::exchange(work_.promise().failure, nullptr));
    return !work_.done();
  }
  void finish() {
    while (next()) {
    }
  }

 private:
  explicit ResumableTask(std::coroutine_handle<promise_type> work) : work_(work) {}
  std::coroutine_handle<promise_type> work_;
};
