#pragma once
#include <cstddef>
#include <functional>

#include "database/id_set.h"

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

// What a command changes in the drawing for as long as it asks: U doesn't see it, and a file that is written meanwhile
// doesn't hold it.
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
class WithoutAsking {  // lives while a file is written
 public:
  WithoutAsking();
  ~WithoutAsking();
  WithoutAsking(const WithoutAsking&) = delete;
};

// What changes in the drawing while it lives follows by itself, as the date of saving does, and leaves REDO alone: U
// and REDO take it back first.
class ChangedByItself {
 public:
  explicit ChangedByItself(OdDbDatabase& drawing);
  ~ChangedByItself();
  ChangedByItself(const ChangedByItself&) = delete;

 private:
  OdDbDatabase& drawing_;
};

// What changes in the drawing while it lives is taken back exactly: afterwards there is nothing to undo or to save.
class TakenBack {
 public:
  explicit TakenBack(OdDbDatabase& drawing);
  ~TakenBack();
  TakenBack(const TakenBack&) = delete;

 private:
  OdDbDatabase& drawing_;
  size_t start_;
  IdSet waiting_;  // to follow what had changed before
};

// Another sheet or viewport comes to the front: what changes between the two messages about the variable is no work
// that has to be saved, and leaves REDO alone.
class LookElsewhere {
 public:
  LookElsewhere(OdDbDatabase& drawing, const wchar_t* variable);
  ~LookElsewhere();
  LookElsewhere(const LookElsewhere&) = delete;

 private:
  OdDbDatabase& drawing_;
  const wchar_t* const variable_;
};
