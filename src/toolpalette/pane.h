// The tools of a palette as the user sees them: pictures in rows, with their names or without, dragged about, renamed
// in place.
#pragma once
#include "toolpalette/scheme.h"
#include "windows/label_edit.h"

struct DroppedFiles;

class CXToolPane final : public Window {
 public:
  // What the user does. Indexes are those of the tools; -1 stands for none, or for the end.
  std::function<void(int tool)> run;
  std::function<void(int tool, CPoint onScreen)> openMenu;
  std::function<void(int tool, const OdString& name)> renamed;
  std::function<void(const OdString& toolId, int index)> placed;  // dragged within the window: between two tools
  std::function<void(CPoint onScreen)> draggedOver;               // outside
  std::function<void(const OdString& toolId, CPoint onScreen)> draggedOut;
  std::function<void(const DroppedFiles& files, int index)> filesDropped;
  std::function<void()> paste;
  std::function<void()> reached;  // by the mouse: what it may click has to be up to date

  void show(const YbTcPalette* palette);  // the scrolling stays while it is the same
  void rename(int tool);
  int offer(CPoint onScreen);  // shows where something from elsewhere would go; -1: not here
  void endOffer();
  bool isEditing() const { return label_.isEditing(); }
  void editText(const CRect& place, const OdString& text, std::function<void(const wchar_t*)> done);

  LRESULT respond(UINT message, WPARAM w, LPARAM l) override;
  void paint(CDC& dc) override;
  int itemCount() const override { return int(items_.size()); }
  OdString itemText(int item, int column = 0) const override;
  CRect revealItem(int item, int column = 0) override;
  OdString tipAt(CPoint point) const override;
  OdString state() const override { return formatText(L"%d tools", items_.size()); }

 private:
  struct Item {
    OdString id{}, text{}, tip{};
    HBITMAP picture{};
    std::vector<OdString> lines{};
    CRect cell{}, caption{}, place{};  // from the top of the contents
  };
  struct Bar {
    CRect all, up, down, thumb;
    int stepAt(CPoint p, int line, int page) const;  // where a press there scrolls to
  };

  void takePictures();
  void layOut();
  CRect viewport() const;
  Bar bar() const;
  void scrollTo(int position);
  bool pressBar(CPoint p);
  void keepScrolling();
  int hit(CPoint p) const;
  int gapAt(CPoint p, CRect* marker = nullptr) const;  // before which tool something would be put in
  void drawItem(CDC& dc, int index) const;
  void drawTool(CDC& dc, const Item& item, CPoint by, bool isWhole) const;  // its picture and name
  void drawDragged(CDC& dc) const;
  void release(CPoint p);
  bool giveUpDrag();
  void fitLabel();

  std::vector<Item> items_;
  OdString shownId_;
  Item dragged_;  // without an id: none. Its palette may be hidden by now
  YbTcPalette::ViewMode mode_ = YbTcPalette::kList;
  CSize icon_{32, 32};
  int height_ = 0, step_ = 1, scrolled_ = 0;
  int hot_ = -1, selected_ = -1, down_ = -1, thumbFrom_ = -1, scrolledFrom_ = 0;
  CPoint downAt_, at_;
  bool isOffered_ = false;  // something from elsewhere, at at_
  int pressedStep_ = 0;     // while a part of the scroll bar is held
  LabelEdit label_;
};
