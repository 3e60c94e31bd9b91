// Small texts and fields over the drawing, beside the crosshairs. DSETTINGS tells how they look.
#pragma once
#include "core/text.h"
#include "core/wintypes.h"
#include "windows/font.h"

struct Pixels;

class ScreenTip {
 public:
  struct Field {
    OdString text;
    bool isActive = false;    // what is typed goes there
    bool isSelected = false;  // and replaces all of this
  };
  explicit ScreenTip(Pixels& screen, bool isForInput = true);
  void add(const OdString& text, int widest = 1000);
  void add(std::vector<Field> fields);  // in a row

  void showAt(CPoint mouse, bool isAbove = false);
  void showAtEdge();  // of the drawing, below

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
  int transparency_ = 0;  // percent
  std::vector<Row> rows_;
};
