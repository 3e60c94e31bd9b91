// Displays the tools of a palette in rows, as icons with or without names. Tools can be dragged and renamed in place.
#pragma once
#include "toolpalette/scheme.h"
#include "windows/label_edit.h"

struct DroppedFiles;

class CXToolPane final : public Window {
 public:
  // Callbacks for user actions. Indices refer to tools; -1 means none or the end.
  std::function<void(int tool)> run;
  std::function<void(int tool, CPoint onScreen)> openMenu;
  std::function<void(int tool, const OdString& name)> renamed;
  std::function<void(const OdString& toolId, int index)> placed;  // dropped between two tools in this window
  std::function<void(CPoint onScreen)> draggedOver;               // while dragging outside the window
  std::function<void(const OdString& toolId, CPoint onScreen)> draggedOut;
  std::function<void(const DroppedFiles& files, int index)> filesDropped;
  std::function<void()> paste;
  std::function<void()> reached;  // the cursor entered the window: the owner has to update its contents before a click

  void show(const YbTcPalette* palette);  // keeps the scroll position if it is the same palette
  void rename(int tool);
  // Shows the insertion mark for an object dragged in from elsewhere; returns -1 if it can't be dropped there.
  int offer(CPoint onScreen);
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
    CRect cell{}, caption{}, place{};  // relative to the top of the scrolled contents
  };
  struct Bar {
    CRect all, up, down, thumb;
    int stepAt(CPoint p, int line, int page) const;  // scroll distance for a click at this point
  };

  void takePictures();
  void layOut();
  CRect viewport() const;
  Bar bar() const;
  void scrollTo(int position);
  bool pressBar(CPoint p);
  void keepScrolling();
  int hit(CPoint p) const;
  int gapAt(CPoint p, CRect* marker = nullptr) const;  // index at which an object would be inserted
  void drawItem(CDC& dc, int index) const;
  void drawTool(CDC& dc, const Item& item, CPoint by, bool isWhole) const;  // picture and name
  void drawDragged(CDC& dc) const;
  void release(CPoint p);
  bool cancelDrag();
  void fitLabel();

  std::vector<Item> items_;
  OdString shownId_;
  Item dragged_;  // without an id if nothing is dragged; its palette may be hidden in the meantime
  YbTcPalette::ViewMode mode_ = YbTcPalette::kList;
  CSize icon_{32, 32};
  int height_ = 0, step_ = 1, scrolled_ = 0;
  int hot_ = -1, selected_ = -1, down_ = -1, thumbFrom_ = -1, scrolledFrom_ = 0;
  CPoint downAt_, at_;
  bool isOffered_ = false;  // whether an object from elsewhere is being dragged at at_
  int pressedStep_ = 0;     // while a part of the scroll bar is pressed
  LabelEdit label_;
};
