// A popup list over the main window that doesn't take the focus, for suggestions while typing and for overlapping
// objects.
#pragma once
#include <functional>

#include "core/text.h"
#include "windows/cwnd.h"

class PopupList final : public CWnd {
 public:
  struct Row {
    OdString text, remark;  // the remark is right-aligned and paler
    HBITMAP picture{};
  };
  std::function<void(int)> pointed = [](int) {};  // the mouse or a key has highlighted another row; -1: none
  std::function<void(int)> chosen = [](int) {};

  // `corner` is the lower left corner of the list with `isAbove`, else the upper left one, in screen coordinates.
  void open(std::vector<Row> rows, CPoint corner, bool isAbove, const OdString& title = {});
  void close();
  bool isOpen() const { return m_hWnd && IsWindowVisible(); }
  int current() const { return current_; }
  const Row& row(int index) const { return rows_[size_t(index)]; }
  void step(int by);  // moves the highlight; wraps around with a state without highlight between last and first row
  CSize sizeFor(const std::vector<Row>& rows, const OdString& title) const;

 private:
  int rowHeight() const;
  static int leftOf(const std::vector<Row>& rows);  // x coordinate of the text
  int titleHeight() const { return title_.empty() ? 0 : rowHeight(); }
  int rowAt(CPoint point) const;  // -1 outside the rows
  void point(int row);
  void OnPaint() override;
  void OnLButtonDown(UINT, CPoint point) override;
  void OnMouseMove(UINT, CPoint at) override;
  BOOL OnMouseWheel(int delta, CPoint) override;
  void OnKeyDown(int key) override;  // when the list waits for a choice

  std::vector<Row> rows_;
  OdString title_;
  int current_ = -1, first_ = 0;  // first_: index of the first visible row
};
