// An undo entry for a single value, which can be discarded if the value is restored in the end.
// Internal to this folder.
#pragma once

class RestorableValue {
 public:
  virtual ~RestorableValue() = default;
  virtual const void* place() const = 0;  // address of the value
  virtual bool isRestored() const = 0;    // the value is the same as before this change
};
