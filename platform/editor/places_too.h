// While one lives, a click beside all objects is no miss: the command takes the place, as the corner of a window.
#pragma once

class PlacesToo {
 public:
  PlacesToo();
  ~PlacesToo();
  PlacesToo(const PlacesToo&) = delete;
  static bool areTaken();

 private:
  const bool before_;
};
