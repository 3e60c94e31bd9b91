// Palettes beside the drawing: at its right, at its left, or in windows of their own. Where each one was, and whether
// it was open, counts on the next start.
#pragma once
#include <memory>
#include <optional>

#include "core/profile.h"
#include "windows/cwnd.h"

class CDC;
class CKvRxPaletteSet;

class PaletteDock {
 public:
  explicit PaletteDock(CWnd& main);
  ~PaletteDock();
  void reopen();                     // those of the last time
  void noteAll() const;              // for the next one
  void close();                      // their frames go before the main window
  bool follow();                     // true: the drawing gets more or less room
  CRect arrange(const CRect& room);  // what is left of it
  void paint(CDC& dc) const;
  bool press(CPoint point);  // false: neither a heading nor an edge lies there
  LRESULT pointerAt(CPoint point) const;  // its shape: edges can be dragged
  void move(CPoint point);
  void release(CPoint point);

 private:
  enum Side { kRight, kLeft, kFloats };
  class Frame;
  struct Palette {
    HWND window;
    OdString name;
    Side side = kRight;
    double share = 1;       // of the height of its side, beside those of the others there
    bool isFolded = false;  // up to its heading, where not all have room
    double height = 0;      // there, with its heading
    CRect place;            // while it floats
    bool rolls = false;     // up to its heading then, as long as the mouse is elsewhere
    std::unique_ptr<Frame> frame;
    CKvRxPaletteSet& set() const;
    int64_t lastUse() const;
    void show() const;
    bool isOpen() const;
    CSize leastSize() const;
  };
  struct Column {
    int width;
    std::vector<HWND> shown;
  };
  // Between a side and the drawing, or between two palettes.
  struct Edge {
    CRect place;
    Side side;
    Palette *above = nullptr, *below = nullptr;
  };
  // In a heading, from the right.
  enum Sign { kClose, kFloat, kOther, kSigns };

  void dragEdge(CPoint to);
  void giveFreePlace(Palette& palette);
  void adopt(HWND window);
  void put(Palette& palette, Side side);
  void note(const Palette& palette) const;
  std::vector<Palette*> openAt(Side side);
  static void shareHeight(std::vector<Palette*> open, int height);
  static CRect headingOf(const Palette& palette);
  static CRect signOf(const Palette& palette, int sign);

  CWnd& main_;
  std::vector<std::unique_ptr<Palette>> palettes_;
  Column columns_[2];
  std::vector<Edge> edges_;
  std::optional<Edge> draggedEdge_;
  Palette* dragged_ = nullptr;  // by its heading
  CPoint pressed_, held_;       // held: where, in its heading
};
