// While a command is typed: those that begin with the letters so far or hold them, and system variables as well.
// AUTOCOMPLETEMODE tells whether, and with what.
#pragma once
#include "popup_list.h"

class CEdit;

class Suggestions {
 public:
  // `run` gets a name that was clicked.
  Suggestions(const CEdit& line, std::function<void(const OdString&)> run);
  void follow();  // what is in the line
  void close() { list_.close(); }
  bool isOpen() const { return list_.isOpen(); }
  bool takeKey(int key);    // arrows choose, Tab writes the name into the line
  OdString chosen() const;  // with the arrows; empty: none

 private:
  const CEdit& line_;
  PopupList list_;
  OdString shownFor_;
};
