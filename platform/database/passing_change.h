// A change of a value that may get back in the end what it was. For the sources of this folder.
#pragma once

class PassingChange {
 public:
  virtual ~PassingChange() = default;
  virtual const void* place() const = 0;  // of the value
  virtual bool isBack() const = 0;        // it holds again what it held before this change
};
