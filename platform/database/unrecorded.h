#pragma once

class OdDbDatabase;

// What changes in the drawing while it lives is nothing that U could take back, and leaves REDO alone.
class Unrecorded {
 public:
  explicit Unrecorded(OdDbDatabase* drawing);  // null: nothing happens
  ~Unrecorded();
  Unrecorded(const Unrecorded&) = delete;

 private:
  OdDbDatabase* drawing_;
};
