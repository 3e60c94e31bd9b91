// RAII guard for commands that accept either an object or a point: if the user clicks an empty place, pickObject
// returns kMissed without an error, and the command uses the point, e.g. as the corner of a window.
#pragma once

class AcceptEmptyPick {
 public:
  AcceptEmptyPick();
  ~AcceptEmptyPick();
  AcceptEmptyPick(const AcceptEmptyPick&) = delete;
  static bool isActive();

 private:
  const bool before_;
};
