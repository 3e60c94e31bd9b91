// What the user, a script, a macro or another command has given and no prompt has taken yet. One queue per document.
//
// Typed text is kept as characters, since only the prompt that reads it knows whether a blank ends the answer.
#pragma once
#include <deque>
#include <functional>

#include "core/resbuf.h"
#include "editor/selection_set.h"

struct InputItem {
  enum Kind {
    kCharacters,  // as typed: blank and line end are Enter, except where the prompt takes text with blanks
    kAnswer,      // one complete text answer; an empty one is Enter
    kEscape,
    kClick,   // a point in the UCS, given with the mouse
    kEntity,  // an object, as if picked
    kSet,     // a selection
    kMove,    // the cursor rests at a point
    kKeys,    // Shift, Ctrl or Alt go down or up from here on
    kRightButton,
  };
  Kind kind = kCharacters;
  OdString text;
  OdGePoint3d point;
  OdDbObjectId entity;
  SelectionSet set;
  int keys = 0;  // HeldKeys
};
enum HeldKeys { kNoKeys = 0, kShiftKey = 1, kCtrlKey = 2, kAltKey = 4 };

class InputQueue {
 public:
  // "LINE 0,0 10,0\n"
  void type(const OdString& characters);
  void answer(const OdString& text);
  void enter() { answer({}); }
  void escape();  // also what was typed before it and not read yet is dropped
  void click(const OdGePoint3d& point);
  void move(const OdGePoint3d& point);
  void pick(OdDbObjectId entity, const OdGePoint3d& point);
  void hold(int keys);
  void add(InputItem item);

  // Called when a prompt waits and nothing is left: gives more input and answers true, or false at the end of it.
  // A prompt without more input is cancelled.
  void setSource(std::function<bool()> source) { source_ = std::move(source); }

  bool empty() const { return items_.empty(); }
  void clear() { items_.clear(); }

 private:
  friend class InputReader;
  std::deque<InputItem> items_;
  std::function<bool()> source_;
};
