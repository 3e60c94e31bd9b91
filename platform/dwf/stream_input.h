// The bytes of a command stream as binary values, numbers, words and parentheses.
#pragma once
#include <cstring>
#include <string_view>
#include <utility>

#include "geometry/point.h"

struct EndOfData {};  // thrown when a command reaches beyond the end of the stream

class StreamInput {
 public:
  explicit StreamInput(std::string_view bytes) : bytes_(bytes) {}

  size_t left() const { return bytes_.size() - at_; }
  size_t place() const { return at_; }
  void goTo(size_t place) { at_ = std::min(place, bytes_.size()); }
  std::string_view rest() const { return bytes_.substr(at_); }
  char peek() const { return at_ < bytes_.size() ? bytes_[at_] : '\0'; }
  std::string_view take(size_t size) {
    if (size > left()) throw EndOfData();
    return bytes_.substr(std::exchange(at_, at_ + size), size);
  }
  template <class T>
  T binary() {
    T value;
    std::memcpy(&value, take(sizeof value).data(), sizeof value);
    return value;
  }
  size_t count() {
    const size_t small = binary<uint8_t>();
    return small ? small : 256 + binary<uint16_t>();
  }

  // Returns false at the end of the stream.
  bool skipBlanks(bool andCommas = false) {
    while (at_ < bytes_.size() && (isBlank(bytes_[at_]) || (andCommas && bytes_[at_] == ','))) ++at_;
    return at_ < bytes_.size();
  }
  double number();  // 0 if there is none
  int integer() { return int(std::clamp(number(), -2147483648.0, 2147483647.0)); }
  OdGePoint2d point() {
    const double x = number();
    return {x, number()};
  }
  // If true, number() consumes at least one character, so loops over numbers end.
  bool hasNumber() {
    skipBlanks(true);
    size_t at = at_;
    at += at < bytes_.size() && (bytes_[at] == '-' || bytes_[at] == '+');
    at += at < bytes_.size() && bytes_[at] == '.';
    return at < bytes_.size() && bytes_[at] >= '0' && bytes_[at] <= '9';
  }
  std::string_view word() {
    skipBlanks();
    const size_t start = at_;
    while (at_ < bytes_.size() && !isBlank(bytes_[at_]) && bytes_[at_] != '(' && bytes_[at_] != ')') ++at_;
    return bytes_.substr(start, at_ - start);
  }
  // The name of the option that begins here; empty if none does.
  std::string_view option() {
    if (!skipBlanks() || peek() != '(') return {};
    ++at_;
    const std::string_view name = word();
    return name.empty() ? std::string_view("?") : name;
  }
  // Skips the rest of a command or option with its closing parenthesis and returns it.
  std::string_view close();

 private:
  static bool isBlank(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }
  void skipBraces();

  std::string_view bytes_;
  size_t at_ = 0;
};
