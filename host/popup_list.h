// A list that opens over the main window without taking the focus: suggestions while typing, objects that lie one upon
// the other.
#pragma once
#include <functional>

#include "core/text.h"
#include "windows/cwnd.h"

class PopupList final : public CWnd {
 public:
  struct Row {
    OdString text, remark;  // the second one paler, at the right
    HBITMAP picture{};
  };
  std::function<void(int)> pointed = [](int) {};  // the mouse or a key has come to another row; -1: to none
  std::function<void(int)> chosen = [](int) {};

  // The corner lies at the list's lower left, or upper left. On the screen.
  void open(std::vector<Row> rows, CPoint corner, bool isAbove, const OdString& title = {});
  void close();
  bool isOpen() const { return m_hWnd && IsWindowVisible(); }
  int current() const { return current_; }
  const Row& row(int index) const { return rows_[size_t(index)]; }
  void step(int by);  // from the last row to none, and on to the first
  CSize sizeFor(const std::vector<Row>& rows, const OdString& title) const;

 private:
  int rowHeight() const;
  static int leftOf(const std::vector<Row>& rows);  // where texts begin
  int titleHeight() const { return title_.empty() ? 0 : rowHeight(); }
  int rowAt(CPoint point) const;  // -1 beside them
  void point(int row);
  void OnPaint() override;
  void OnLButtonDown(UINT, CPoint point) override;
  void OnMouseMove(UINT, CPoint at) override;
  BOOL OnMouseWheel(int delta, CPoint) override;
  void OnKeyDown(int key) override;  // while it waits for a choice

  std::vector<Row> rows_;
  OdString title_;
  int current_ = -1, first_ = 0;  // in sight
};
