#pragma once
#include <utility>

// Sets a flag until the end of the scope, also when an exception ends it:
//
//   const Raised filling(isFilling_);  // what the controls report meanwhile isn't the user's
class Raised {
 public:
  explicit Raised(bool& flag) : flag_(flag), before_(std::exchange(flag, true)) {}
  ~Raised() { lower(); }
  Raised(const Raised&) = delete;
  void lower() { flag_ = before_; }  // before the end

 private:
  bool& flag_;
  const bool before_;
};
