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
class TemporaryChange {
 public:
  TemporaryChange(OdDbDatabase* drawing, std::function<void(bool isOn)> change);
  ~TemporaryChange();
  TemporaryChange(const TemporaryChange&) = delete;

 private:
  friend class WithoutTemporaryChanges;
  void turn(bool isOn) const;
  OdDbDatabase* drawing_;
  std::function<void(bool isOn)> change_;
};
class WithoutTemporaryChanges {  // RAII guard that reverts these changes while a file is written
 public:
  WithoutTemporaryChanges();
  ~WithoutTemporaryChanges();
  WithoutTemporaryChanges(const WithoutTemporaryChanges&) = delete;
};

// RAII guard for what the program derives from a file, such as missing standard values: objects still count as
// unchanged since they were read.
class FollowsFromFile {
 public:
  explicit FollowsFromFile(OdDbDatabase& drawing);
  ~FollowsFromFile();
  FollowsFromFile(const FollowsFromFile&) = delete;

 private:
  OdDbDatabase& drawing_;
};

bool isAsInFile(OdDbObjectId id);  // whether nothing has changed in the object since the file was read

// RAII guard for automatic changes, such as the date of saving. They don't prevent REDO; U and REDO revert them first.
class AutomaticChange {
 public:
  explicit AutomaticChange(OdDbDatabase& drawing);
  ~AutomaticChange();
  AutomaticChange(const AutomaticChange&) = delete;

 private:
  OdDbDatabase& drawing_;
};

// RAII guard that reverts all changes to the drawing at the end of the scope, without a trace in the undo log.
class RevertedAtScopeEnd {
 public:
  explicit RevertedAtScopeEnd(OdDbDatabase& drawing);
  ~RevertedAtScopeEnd();
  RevertedAtScopeEnd(const RevertedAtScopeEnd&) = delete;

 private:
  OdDbDatabase& drawing_;
  size_t start_;
  IdSet waiting_;  // followers that were already waiting before
};

// RAII guard for switching to another layout or viewport. Changes in its scope don't count as unsaved work and don't
// prevent REDO. Sends the notifications for `variable` before and after.
class ViewSwitch {
 public:
  ViewSwitch(OdDbDatabase& drawing, const wchar_t* variable);
  ~ViewSwitch();
  ViewSwitch(const ViewSwitch&) = delete;

 private:
  OdDbDatabase& drawing_;
  const wchar_t* const variable_;
};
