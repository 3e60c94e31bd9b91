// Transfers values between the members of a dialog and its controls: UpdateData(false) shows them, UpdateData(true)
// reads them. Call these functions in DoDataExchange, after the base implementation:
//
//   DDX_Control(dx, 375, list);        // attaches the member to the control
//   DDX_Text(dx, 1004, name);
//   DDX_Check(dx, 1018, uniform);
#pragma once
#include "windows/cwnd.h"

class CDataExchange {
 public:
  CDataExchange(CWnd& dialog, bool saving) : dialog(dialog), saving(saving) {}
  CWnd& dialog;
  const bool saving;  // true: from the controls to the members

  // Reports invalid input: shows the message, focuses the control and aborts the exchange.
  [[noreturn]] void Fail(int id, std::wstring_view message);
  struct Failed {};
};

// Missing controls are skipped and recorded in missingControls().
void DDX_Control(CDataExchange& dx, int id, CWnd& member);
void DDX_Text(CDataExchange& dx, int id, OdString& value);
void DDX_Text(CDataExchange& dx, int id, int& value);
void DDX_Text(CDataExchange& dx, int id, short& value);
void DDX_Text(CDataExchange& dx, int id, double& value);
void DDX_Check(CDataExchange& dx, int id, int& value);
void DDX_Check(CDataExchange& dx, int id, bool& value);
void DDX_CBString(CDataExchange& dx, int id, OdString& text);
void DDX_CBIndex(CDataExchange& dx, int id, int& index);
