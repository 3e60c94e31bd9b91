// Small texts and input fields over the drawing, beside the crosshairs. DSETTINGS determines their appearance.
#pragma once
#include <optional>

#include "core/text.h"
#include "core/wintypes.h"
#include "windows/font.h"

struct Pixels;

class ScreenTip {
 public:
  struct Field {
    OdString text;
    bool isActive = false;    // has the input focus
    bool isSelected = false;  // typing replaces its text
  };
  explicit ScreenTip(Pixels& screen, bool isForInput = true);
  void add(const OdString& text, int widest = 1000);
  void add(std::vector<Field> fields);  // in one row

  void showAt(CPoint mouse, bool isAbove = false);
  void showAtEdge();  // at the lower edge of the drawing

 private:
  struct Row {
    std::vector<Field> fields;
    bool isText = false;
  };
  int widthOf(const Row& row, const Field& field) const;
  CSize size() const;
  void draw(CPoint corner);

  Pixels& screen_;
  CFont font_;
  int transparency_ = 0;                // in percent
  std::optional<COLORREF> background_;  // none: that of the theme
  COLORREF textColor_;
  std::vector<Row> rows_;
};
