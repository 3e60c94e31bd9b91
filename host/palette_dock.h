// Docks palettes at the left or right of the drawing, or shows them in floating windows. Their positions and whether
// they are open are restored at the next start.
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
  void reopen();                     // restores the palettes of the last session
  void noteAll() const;              // saves them for the next session
  void close();                      // destroys the floating windows before the main window
  bool follow();                     // true if the room for the drawing has changed
  CRect arrange(const CRect& room);  // returns the room that is left for the drawing
  void paint(CDC& dc) const;
  bool press(CPoint point);  // false if neither a heading nor an edge was hit
  LRESULT pointerAt(CPoint point) const;  // mouse pointer: edges can be dragged
  void move(CPoint point);
  void release(CPoint point);

 private:
  enum Side { kRight, kLeft, kFloats };
  class Frame;
  struct Palette {
    HWND window;
    OdString name;
    Side side = kRight;
    double share = 1;       // relative height among the palettes on the same side
    bool isFolded = false;  // reduced to its heading, as there isn't enough room
    double height = 0;      // current height when docked, including the heading
    CRect place;            // position when floating
    bool rolls = false;     // rolls up to its heading when the mouse leaves, if floating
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
  // Draggable edge between a side and the drawing, or between two palettes.
  struct Edge {
    CRect place;
    Side side;
    Palette *above = nullptr, *below = nullptr;
  };
  // Buttons in a heading, from the right.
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
  Palette* dragged_ = nullptr;  // palette that is dragged by its heading
  CPoint pressed_, held_;       // held_: position of the mouse within the heading
};
