// RAII guards that control how the undo log records changes in their scope.
#pragma once
#include <cstddef>
#include <functional>

#include "database/id_set.h"

class OdDbDatabase;

// RAII guard: changes to the drawing aren't recorded for undo and don't prevent REDO.
class Unrecorded {
 public:
  explicit Unrecorded(OdDbDatabase* drawing);  // null: no effect
  ~Unrecorded();
  Unrecorded(const Unrecorded&) = delete;

 private:
  OdDbDatabase* drawing_;
};

// Applies a temporary change while a command prompts the user, such as a preview. Undo doesn't record it, and files
// saved meanwhile don't contain it.
class WhileAsking {
 public:
  WhileAsking(OdDbDatabase* drawing, std::function<void(bool isOn)> change);
  ~WhileAsking();
  WhileAsking(const WhileAsking&) = delete;

 private:
  friend class WithoutAsking;
  void turn(bool isOn) const;
  OdDbDatabase* drawing_;
  std::function<void(bool isOn)> change_;
};
class WithoutAsking {  // RAII guard that reverts these changes while a file is written
 public:
  WithoutAsking();
  ~WithoutAsking();
  WithoutAsking(const WithoutAsking&) = delete;
};

// RAII guard for automatic changes, such as the date of saving. They don't prevent REDO; U and REDO revert them first.
class ChangedByItself {
 public:
  explicit ChangedByItself(OdDbDatabase& drawing);
  ~ChangedByItself();
  ChangedByItself(const ChangedByItself&) = delete;

 private:
  OdDbDatabase& drawing_;
};

// RAII guard that reverts all changes to the drawing at the end of the scope, without a trace in the undo log.
class TakenBack {
 public:
  explicit TakenBack(OdDbDatabase& drawing);
  ~TakenBack();
  TakenBack(const TakenBack&) = delete;

 private:
  OdDbDatabase& drawing_;
  size_t start_;
  IdSet waiting_;  // followers that were already waiting before
};

// RAII guard for switching to another layout or viewport. Changes in its scope don't count as unsaved work and don't
// prevent REDO. Sends the notifications for `variable` before and after.
class LookElsewhere {
 public:
  LookElsewhere(OdDbDatabase& drawing, const wchar_t* variable);
  ~LookElsewhere();
  LookElsewhere(const LookElsewhere&) = delete;

 private:
  OdDbDatabase& drawing_;
  const wchar_t* const variable_;
};
