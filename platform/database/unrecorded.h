#pragma once
#include <memory>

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

// What changes in the drawing while it lives is taken back exactly: afterwards there is nothing to undo or to save.
class TakenBack {
 public:
  explicit TakenBack(OdDbDatabase& drawing);
  ~TakenBack();
  TakenBack(const TakenBack&) = delete;

 private:
  OdDbDatabase& drawing_;
  std::shared_ptr<void> glance_;
};
