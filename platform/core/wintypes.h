// Basic types of the window system: handles, numbers, points and rectangles.
// For messages, styles and notifications see windows/constants.h.
#pragma once
#include <algorithm>
#include <cstdint>
#include <memory>

using BOOL = int;
using BYTE = uint8_t;
using WORD = uint16_t;
using DWORD = uint32_t;
using UINT = unsigned int;
using LONG = int;
using WPARAM = uintptr_t;
using LPARAM = intptr_t;
using LRESULT = intptr_t;
inline constexpr BOOL TRUE = 1, FALSE = 0;

// Never dereferenced; the handle of a destroyed window is recognised and ignored.
using HWND = struct WindowHandle*;
using HTREEITEM = struct TreeItem*;
// Images are reference-counted.
using HBITMAP = std::shared_ptr<struct Pixels>;
using HICON = HBITMAP;

constexpr WORD LOWORD(uintptr_t value) { return WORD(value); }
constexpr WORD HIWORD(uintptr_t value) { return WORD(value >> 16); }
constexpr LPARAM MAKELPARAM(int low, int high) { return LPARAM(DWORD(WORD(low)) | DWORD(WORD(high)) << 16); }
constexpr WPARAM MAKEWPARAM(int low, int high) { return WPARAM(DWORD(WORD(low)) | DWORD(WORD(high)) << 16); }

// 0x00BBGGRR, with red in the lowest byte.
using COLORREF = uint32_t;
constexpr COLORREF RGB(int red, int green, int blue) {
  return COLORREF(BYTE(red)) | COLORREF(BYTE(green)) << 8 | COLORREF(BYTE(blue)) << 16;
}
constexpr int GetRValue(COLORREF c) { return c & 0xFF; }
constexpr int GetGValue(COLORREF c) { return c >> 8 & 0xFF; }
constexpr int GetBValue(COLORREF c) { return c >> 16 & 0xFF; }

struct CSize {
  int cx = 0, cy = 0;
  bool operator==(const CSize&) const = default;
};

struct CPoint {
  int x = 0, y = 0;
  bool operator==(const CPoint&) const = default;
  CPoint operator+(CPoint p) const { return {x + p.x, y + p.y}; }
  CPoint operator-(CPoint p) const { return {x - p.x, y - p.y}; }
};

constexpr CPoint pointFrom(LPARAM l) { return {int16_t(LOWORD(uintptr_t(l))), int16_t(HIWORD(uintptr_t(l)))}; }

// The right and bottom edges are exclusive.
struct CRect {
  int left = 0, top = 0, right = 0, bottom = 0;
  bool operator==(const CRect&) const = default;
  int Width() const { return right - left; }
  int Height() const { return bottom - top; }
  CSize Size() const { return {Width(), Height()}; }
  CPoint TopLeft() const { return {left, top}; }
  CPoint CenterPoint() const { return {(left + right) / 2, (top + bottom) / 2}; }
  bool IsRectEmpty() const { return right <= left || bottom <= top; }
  bool PtInRect(CPoint p) const { return p.x >= left && p.x < right && p.y >= top && p.y < bottom; }
  void OffsetRect(int dx, int dy) {
    left += dx;
    right += dx;
    top += dy;
    bottom += dy;
  }
  void InflateRect(int dx, int dy) {
    left -= dx;
    right += dx;
    top -= dy;
    bottom += dy;
  }
  void DeflateRect(int dx, int dy) { InflateRect(-dx, -dy); }
  CRect Intersect(const CRect& r) const {  // all zero if they don't intersect
    CRect both{std::max(left, r.left), std::max(top, r.top), std::min(right, r.right), std::min(bottom, r.bottom)};
    return both.IsRectEmpty() ? CRect() : both;
  }
  CRect Union(const CRect& r) const {  // empty rectangles are ignored
    if (IsRectEmpty()) return r;
    if (r.IsRectEmpty()) return *this;
    return {std::min(left, r.left), std::min(top, r.top), std::max(right, r.right), std::max(bottom, r.bottom)};
  }
};
using POINT = CPoint;
using SIZE = CSize;
using RECT = CRect;

// Results of dialogs and message boxes, and control IDs of their buttons.
enum DialogResult : int {
  IDOK = 1,
  IDCANCEL = 2,
  IDYES = 6,
  IDNO = 7,
  IDHELP = 9,
  ID_WIZFINISH = 12325,
};

// Key codes. Letters and digits have the codes of their upper-case characters.
enum VirtualKey : int {
  VK_LBUTTON = 1,
  VK_RBUTTON = 2,
  VK_MBUTTON = 4,
  VK_BACK = 8,
  VK_TAB = 9,
  VK_RETURN = 13,
  VK_SHIFT = 16,
  VK_CONTROL = 17,
  VK_MENU = 18,  // Alt
  VK_ESCAPE = 27,
  VK_SPACE = 32,
  VK_PRIOR = 33,
  VK_NEXT = 34,
  VK_END = 35,
  VK_HOME = 36,
  VK_LEFT = 37,
  VK_UP = 38,
  VK_RIGHT = 39,
  VK_DOWN = 40,
  VK_INSERT = 45,
  VK_DELETE = 46,
  VK_F1 = 112,
  VK_F2 = 113,
  VK_F3 = 114,
  VK_F4 = 115,
  VK_F5 = 116,
  VK_F7 = 118,
  VK_F8 = 119,
  VK_F9 = 120,
  VK_F10 = 121,
  VK_F12 = 123,
  VK_OEM_COMMA = 188,
  VK_OEM_PERIOD = 190,
};

struct SYSTEMTIME {
  WORD wYear, wMonth, wDayOfWeek, wDay, wHour, wMinute, wSecond, wMilliseconds;
};
