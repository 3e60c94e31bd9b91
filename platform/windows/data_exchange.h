// Carries values between the members of a dialog and its controls: UpdateData(false) shows them, UpdateData(true) reads
// them. In DoDataExchange, after the call of the base:
//
//   DDX_Control(dx, 375, list);        // the member becomes the object of the control
//   DDX_Text(dx, 1004, name);
//   DDX_Check(dx, 1018, uniform);
#pragma once
#include "windows/cwnd.h"

class CDataExchange {
 public:
  CDataExchange(CWnd& dialog, bool saving) : dialog(dialog), saving(saving) {}
  CWnd& dialog;
  const bool saving;  // from the controls into the members

  // What stands in the control is no such value: tells the user, puts the focus there and ends the exchange.
  [[noreturn]] void Fail(int id, std::wstring_view message);
  struct Failed {};
};

// A control that the dialog lacks is told in a line and passed over.
void DDX_Control(CDataExchange& dx, int id, CWnd& member);
void DDX_Text(CDataExchange& dx, int id, OdString& value);
void DDX_Text(CDataExchange& dx, int id, int& value);
void DDX_Text(CDataExchange& dx, int id, short& value);
void DDX_Text(CDataExchange& dx, int id, double& value);
void DDX_Check(CDataExchange& dx, int id, int& value);
void DDX_Check(CDataExchange& dx, int id, bool& value);
void DDX_CBString(CDataExchange& dx, int id, OdString& text);
void DDX_CBIndex(CDataExchange& dx, int id, int& index);
