#pragma once
#include <utility>

// RAII guard that gives a variable another value until the end of the scope:
//
//   const ScopedValue filling(isFilling_, true);  // ignore the notifications of the controls meanwhile
template <class T>
class ScopedValue {
 public:
  ScopedValue(T& value, T now) : value_(value), before_(std::exchange(value, now)) {}
  ~ScopedValue() { end(); }
  ScopedValue(const ScopedValue&) = delete;
  void end() { value_ = before_; }  // restores the value early

 private:
  T& value_;
  const T before_;
};
