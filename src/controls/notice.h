// A message with a single button.
//
//   showNotice({title, heading, body, closeText});
#pragma once
#include "core/text.h"

class CWnd;

struct Notice {
  OdString title, heading, body, button;
  CWnd* parent = nullptr;
};
int showNotice(const Notice& notice);
