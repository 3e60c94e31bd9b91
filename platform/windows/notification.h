// Data structures of notifications from controls to their parent, and of owner-drawn controls.
#pragma once
#include "windows/constants.h"

class CDC;

// Sent with WM_NOTIFY. Only the fields that apply to the code are set. The handler may set `result`.
struct Notification {
  HWND hwndFrom = nullptr;
  int idFrom = 0;
  int code = 0;

  int item = -1, subItem = 0;  // row and column of a list, or page of a tab control
  HTREEITEM treeItem = nullptr, oldTreeItem = nullptr;
  UINT newState = 0, oldState = 0;
  LPARAM data = 0;                // of the item
  CPoint point;                   // in client coordinates
  int key = 0;                    // virtual key code
  const wchar_t* text = nullptr;  // the edited label, null if cancelled
  int position = 0, delta = 0;    // of a spin control

  CDC* dc = nullptr;  // for NM_CUSTOMDRAW
  int stage = 0;
  CRect rect;
  COLORREF textColor = 0, backColor = 0xFFFFFF;

  LRESULT result = 0;
};

// Files dropped onto a window; sent with WM_DROPFILES.
struct DroppedFiles {
  std::vector<OdString> paths;
  CPoint point;  // in client coordinates
};

struct DRAWITEMSTRUCT {
  HWND hwndItem = nullptr;
  int CtlID = 0;
  int itemID = -1;  // -1 if no item
  UINT itemState = 0;
  CDC* dc = nullptr;
  CRect rcItem;
  LPARAM itemData = 0;
};

struct MEASUREITEMSTRUCT {
  int CtlID = 0;
  int itemID = -1;
  int itemWidth = 0, itemHeight = 0;
  LPARAM itemData = 0;
};

struct COMPAREITEMSTRUCT {
  int CtlID = 0;
  int itemID1 = -1, itemID2 = -1;
  LPARAM itemData1 = 0, itemData2 = 0;
};

struct DELETEITEMSTRUCT {
  int CtlID = 0;
  int itemID = -1;
  LPARAM itemData = 0;
};

struct MINMAXINFO {
  CPoint ptMinTrackSize, ptMaxTrackSize{32767, 32767};
};
