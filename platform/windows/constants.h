// Styles, messages and notification codes of windows and controls.
#pragma once
#include "core/wintypes.h"

inline constexpr DWORD WS_POPUP = 0x80000000;
inline constexpr DWORD WS_CHILD = 0x40000000;
inline constexpr DWORD WS_VISIBLE = 0x10000000;
inline constexpr DWORD WS_DISABLED = 0x08000000;
inline constexpr DWORD WS_CLIPSIBLINGS = 0x04000000;
inline constexpr DWORD WS_CLIPCHILDREN = 0x02000000;
inline constexpr DWORD WS_CAPTION = 0x00C00000;
inline constexpr DWORD WS_BORDER = 0x00800000;
inline constexpr DWORD WS_VSCROLL = 0x00200000;
inline constexpr DWORD WS_HSCROLL = 0x00100000;
inline constexpr DWORD WS_SYSMENU = 0x00080000;
inline constexpr DWORD WS_THICKFRAME = 0x00040000;
inline constexpr DWORD WS_GROUP = 0x00020000;
inline constexpr DWORD WS_TABSTOP = 0x00010000;
inline constexpr DWORD DS_MODALFRAME = 0x80;

inline constexpr DWORD WS_EX_DLGMODALFRAME = 1;
inline constexpr DWORD WS_EX_TOPMOST = 8;
inline constexpr DWORD WS_EX_ACCEPTFILES = 0x10;
inline constexpr DWORD WS_EX_TOOLWINDOW = 0x80;
inline constexpr DWORD WS_EX_WINDOWEDGE = 0x100;
inline constexpr DWORD WS_EX_CLIENTEDGE = 0x200;
inline constexpr DWORD WS_EX_RTLREADING = 0x2000;
inline constexpr DWORD WS_EX_APPWINDOW = 0x40000;
inline constexpr DWORD WS_EX_LAYERED = 0x80000;

inline constexpr DWORD BS_PUSHBUTTON = 0;
inline constexpr DWORD BS_DEFPUSHBUTTON = 1;
inline constexpr DWORD BS_CHECKBOX = 2;
inline constexpr DWORD BS_AUTOCHECKBOX = 3;
inline constexpr DWORD BS_RADIOBUTTON = 4;
inline constexpr DWORD BS_AUTO3STATE = 6;
inline constexpr DWORD BS_GROUPBOX = 7;
inline constexpr DWORD BS_AUTORADIOBUTTON = 9;
inline constexpr DWORD BS_OWNERDRAW = 11;
inline constexpr DWORD BS_COMMANDLINK = 14;  // an answer on one line, with a note below it
inline constexpr DWORD BS_TYPEMASK = 0xF;
inline constexpr DWORD BS_BITMAP = 0x80;
inline constexpr DWORD BS_ICON = 0x40;

inline constexpr DWORD ES_CENTER = 1;
inline constexpr DWORD ES_RIGHT = 2;
inline constexpr DWORD ES_MULTILINE = 4;
inline constexpr DWORD ES_PASSWORD = 0x20;
inline constexpr DWORD ES_AUTOHSCROLL = 0x80;
inline constexpr DWORD ES_READONLY = 0x800;
inline constexpr DWORD ES_WANTRETURN = 0x1000;
inline constexpr DWORD ES_NUMBER = 0x2000;

inline constexpr DWORD CBS_DROPDOWN = 2;
inline constexpr DWORD CBS_DROPDOWNLIST = 3;
inline constexpr DWORD CBS_OWNERDRAWFIXED = 0x10;
inline constexpr DWORD CBS_SORT = 0x100;
inline constexpr DWORD CBS_HASSTRINGS = 0x200;

inline constexpr DWORD LBS_NOTIFY = 1;
inline constexpr DWORD LBS_SORT = 2;
inline constexpr DWORD LBS_MULTIPLESEL = 8;
inline constexpr DWORD LBS_OWNERDRAWFIXED = 0x10;
inline constexpr DWORD LBS_OWNERDRAWVARIABLE = 0x20;
inline constexpr DWORD LBS_HASSTRINGS = 0x40;
inline constexpr DWORD LBS_NOINTEGRALHEIGHT = 0x100;
inline constexpr DWORD LBS_WANTKEYBOARDINPUT = 0x400;
inline constexpr DWORD LBS_EXTENDEDSEL = 0x800;
inline constexpr DWORD LBS_CHECKBOXES = 0x4000;  // a check box in front of each entry

inline constexpr DWORD LVS_REPORT = 1;
inline constexpr DWORD LVS_SINGLESEL = 4;
inline constexpr DWORD LVS_SHOWSELALWAYS = 8;
inline constexpr DWORD LVS_EDITLABELS = 0x200;
inline constexpr DWORD LVS_OWNERDRAWFIXED = 0x400;
inline constexpr DWORD LVS_NOCOLUMNHEADER = 0x4000;

inline constexpr DWORD TVS_HASBUTTONS = 1;
inline constexpr DWORD TVS_HASLINES = 2;
inline constexpr DWORD TVS_LINESATROOT = 4;
inline constexpr DWORD TVS_EDITLABELS = 8;
inline constexpr DWORD TVS_SHOWSELALWAYS = 0x20;
inline constexpr DWORD TVS_CHECKBOXES = 0x100;
inline constexpr DWORD TVS_EXTENDEDSEL = 0x200;  // multiple selection with Ctrl and Shift

inline constexpr DWORD SS_LEFT = 0;
inline constexpr DWORD SS_CENTER = 1;
inline constexpr DWORD SS_RIGHT = 2;
inline constexpr DWORD SS_ICON = 3;
inline constexpr DWORD SS_BLACKFRAME = 7;
inline constexpr DWORD SS_OWNERDRAW = 0xD;
inline constexpr DWORD SS_BITMAP = 0xE;
inline constexpr DWORD SS_ETCHEDHORZ = 0x10;
inline constexpr DWORD SS_TYPEMASK = 0x1F;
inline constexpr DWORD SS_NOTIFY = 0x100;
inline constexpr DWORD SS_CENTERIMAGE = 0x200;
inline constexpr DWORD SS_RIGHTJUST = 0x400;

inline constexpr DWORD UDS_SETBUDDYINT = 2;
inline constexpr DWORD UDS_ALIGNRIGHT = 4;
inline constexpr DWORD UDS_ARROWKEYS = 0x20;

inline constexpr DWORD TBS_VERT = 2;

inline constexpr DWORD LVS_EX_GRIDLINES = 1;
inline constexpr DWORD LVS_EX_CHECKBOXES = 4;
inline constexpr DWORD LVS_EX_HEADERDRAGDROP = 0x10;
inline constexpr DWORD LVS_EX_FULLROWSELECT = 0x20;
inline constexpr DWORD LVS_EX_INFOTIP = 0x400;
inline constexpr DWORD LVS_EX_DOUBLEBUFFER = 0x10000;

inline constexpr UINT LVIS_FOCUSED = 1;
inline constexpr UINT LVIS_SELECTED = 2;
inline constexpr UINT LVIS_DROPHILITED = 8;
inline constexpr UINT ODS_SELECTED = 1;
inline constexpr UINT ODS_DISABLED = 4;
inline constexpr UINT ODS_FOCUS = 0x10;
inline constexpr UINT ODS_COMBOBOXEDIT = 0x1000;  // drawing the field of the combo box, not an entry of its list

enum WindowMessage : UINT {
  WM_CREATE = 1,
  WM_DESTROY = 2,
  WM_MOVE = 3,
  WM_SIZE = 5,
  WM_ACTIVATE = 6,
  WM_SETFOCUS = 7,
  WM_KILLFOCUS = 8,
  WM_ENABLE = 10,
  WM_SETREDRAW = 11,
  WM_SETTEXT = 12,
  WM_PAINT = 15,
  WM_CLOSE = 16,
  WM_ERASEBKGND = 20,
  WM_SHOWWINDOW = 24,
  WM_CANCELMODE = 31,
  WM_SETCURSOR = 32,
  WM_GETMINMAXINFO = 36,
  WM_NEXTDLGCTL = 40,
  WM_DRAWITEM = 43,
  WM_MEASUREITEM = 44,
  WM_DELETEITEM = 45,
  WM_VKEYTOITEM = 46,
  WM_SETFONT = 48,
  WM_GETFONT = 49,
  WM_COMPAREITEM = 57,
  WM_WINDOWPOSCHANGED = 71,
  WM_NOTIFY = 78,
  WM_HELP = 83,
  WM_CONTEXTMENU = 123,
  WM_NCDESTROY = 130,
  WM_NCHITTEST = 132,
  WM_GETDLGCODE = 135,
  WM_KEYDOWN = 256,
  WM_KEYUP = 257,
  WM_CHAR = 258,
  WM_SYSKEYDOWN = 260,
  WM_SYSKEYUP = 261,
  WM_SYSCHAR = 262,
  WM_COMMAND = 273,
  WM_SYSCOMMAND = 274,
  WM_TIMER = 275,
  WM_HSCROLL = 276,
  WM_VSCROLL = 277,
  WM_CTLCOLOREDIT = 307,
  WM_CTLCOLORLISTBOX = 308,
  WM_CTLCOLORBTN = 309,
  WM_CTLCOLORDLG = 310,
  WM_CTLCOLORSTATIC = 312,
  WM_MOUSEMOVE = 512,
  WM_LBUTTONDOWN = 513,
  WM_LBUTTONUP = 514,
  WM_LBUTTONDBLCLK = 515,
  WM_RBUTTONDOWN = 516,
  WM_RBUTTONUP = 517,
  WM_RBUTTONDBLCLK = 518,
  WM_MBUTTONDOWN = 519,
  WM_MBUTTONUP = 520,
  WM_MBUTTONDBLCLK = 521,
  WM_MOUSEWHEEL = 522,
  WM_CAPTURECHANGED = 533,
  WM_SIZING = 532,
  WM_DROPFILES = 563,
  WM_MOUSEHOVER = 673,
  WM_MOUSELEAVE = 675,
  WM_CUT = 768,
  WM_COPY = 769,
  WM_PASTE = 770,
  WM_CLEAR = 771,
  WM_HOTKEY = 786,
  WM_USER = 1024,

  // Controls are asked by message only where a subclass may override the answer. Everything else is a method.
  EM_GETMODIFY = 184,
  EM_SETMODIFY = 185,
  BM_GETCHECK = 240,
  BM_SETCHECK = 241,
  BM_SETSTYLE = 244,
  BM_CLICK = 245,
  DM_SETDEFID = 1025,  // sent to a dialog
};

// Notification codes. Negative ones are sent as WM_NOTIFY with a Notification.
enum NotificationCode : int {
  BN_CLICKED = 0,
  STN_CLICKED = 0,
  BN_DOUBLECLICKED = 5,

  EN_SETFOCUS = 0x100,
  EN_KILLFOCUS = 0x200,
  EN_CHANGE = 0x300,
  EN_UPDATE = 0x400,
  EN_MAXTEXT = 0x501,

  LBN_SELCHANGE = 1,
  LBN_DBLCLK = 2,
  LBN_SETFOCUS = 4,
  LBN_KILLFOCUS = 5,
  CLBN_CHKCHANGE = 40,

  CBN_SELCHANGE = 1,
  CBN_DBLCLK = 2,
  CBN_SETFOCUS = 3,
  CBN_KILLFOCUS = 4,
  CBN_EDITCHANGE = 5,
  CBN_EDITUPDATE = 6,
  CBN_DROPDOWN = 7,
  CBN_CLOSEUP = 8,
  CBN_SELENDOK = 9,
  CBN_SELENDCANCEL = 10,

  NM_CLICK = -2,
  NM_DBLCLK = -3,
  NM_RCLICK = -5,
  NM_RDBLCLK = -6,
  NM_SETFOCUS = -7,
  NM_KILLFOCUS = -8,
  NM_CUSTOMDRAW = -12,
  NM_RELEASEDCAPTURE = -16,

  LVN_ITEMCHANGING = -100,
  LVN_ITEMCHANGED = -101,
  LVN_INSERTITEM = -102,
  LVN_DELETEITEM = -103,
  LVN_COLUMNCLICK = -108,
  LVN_BEGINDRAG = -109,
  LVN_KEYDOWN = -155,
  LVN_BEGINLABELEDIT = -175,
  LVN_ENDLABELEDIT = -176,

  HDN_ITEMCHANGING = -320,
  HDN_ITEMCHANGED = -321,
  HDN_BEGINTRACK = -326,
  HDN_ENDTRACK = -327,

  TVN_KEYDOWN = -412,
  TVN_SELCHANGING = -450,
  TVN_SELCHANGED = -451,
  TVN_ITEMEXPANDING = -454,
  TVN_ITEMEXPANDED = -455,
  TVN_BEGINDRAG = -456,
  TVN_DELETEITEM = -458,
  TVN_BEGINLABELEDIT = -459,
  TVN_ENDLABELEDIT = -460,

  TTN_NEEDTEXT = -530,
  TCN_SELCHANGE = -551,
  TCN_SELCHANGING = -552,
  UDN_DELTAPOS = -722,
};

enum ScrollCode : int {
  SB_LINEUP = 0,
  SB_LINEDOWN = 1,
  SB_PAGEUP = 2,
  SB_PAGEDOWN = 3,
  SB_THUMBPOSITION = 4,
  SB_THUMBTRACK = 5,
  SB_TOP = 6,
  SB_BOTTOM = 7,
  SB_ENDSCROLL = 8,
};

inline constexpr WPARAM MK_LBUTTON = 1;  // WM_MOUSEMOVE: the left button is held

enum ShowCommand : int { SW_HIDE = 0, SW_SHOWNORMAL = 1, SW_SHOW = 5, SW_SHOWNA = 8 };
enum SizeType : int { SIZE_RESTORED = 0, SIZE_MINIMIZED = 1, SIZE_MAXIMIZED = 2 };
enum SystemCommand : int { SC_CLOSE = 0xF060 };
enum HotKeyModifier : int { MOD_ALT = 1, MOD_CONTROL = 2, MOD_SHIFT = 4 };

enum CustomDrawStage : int { CDDS_PREPAINT = 1, CDDS_ITEMPREPAINT = 0x10001, CDDS_SUBITEMPREPAINT = 0x30001 };
enum CustomDrawResult : int { CDRF_DODEFAULT = 0, CDRF_NOTIFYITEMDRAW = 0x20, CDRF_NOTIFYSUBITEMDRAW = 0x20 };

inline constexpr int LB_ERR = -1, CB_ERR = -1;
inline constexpr int IDC_STATIC = -1;  // shared id of labels that the program never looks up
