// Autocompletion for the command line: suggests commands that begin with or contain the typed text, and system
// variables. Configured with AUTOCOMPLETEMODE.
#pragma once
#include "popup_list.h"

class CEdit;

class Suggestions {
 public:
  // `run` is called with a name that the user clicked.
  Suggestions(const CEdit& line, std::function<void(const OdString&)> run);
  void follow();  // updates the list after the typed text has changed
  void close() { list_.close(); }
  bool isOpen() const { return list_.isOpen(); }
  bool takeKey(int key);    // arrow keys select, Tab inserts the name
  OdString chosen() const;  // name selected with the arrow keys; empty if none is

 private:
  const CEdit& line_;
  PopupList list_;
  OdString shownFor_;
};
