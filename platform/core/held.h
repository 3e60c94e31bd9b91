#pragma once
#include <utility>

// Another value until the end of the scope, also when an exception ends it:
//
//   const Held filling(isFilling_, true);  // what the controls report meanwhile isn't the user's
template <class T>
class Held {
 public:
  Held(T& value, T now) : value_(value), before_(std::exchange(value, now)) {}
  ~Held() { end(); }
  Held(const Held&) = delete;
  void end() { value_ = before_; }  // before the scope does

 private:
  T& value_;
  const T before_;
};
