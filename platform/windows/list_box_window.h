// The window behind list boxes and the drop-down lists of combo boxes.
#pragma once
#include "windows/slim_scroll_bar.h"
#include "windows/typed_name.h"

class ListBoxWindow : public Window {
 public:
  struct Entry {
    OdString text;
    LPARAM data = 0;
    int height = 0;  // 0: the common itemHeight
    bool selected = false;
    int check = 0;
    HBITMAP picture{};
    int indent = 0;
    bool hasSeparatorAbove = false;  // below a separator
  };
  std::vector<Entry> entries;
  int itemHeight = 0;  // 0: from the font
  int top = 0, caret = -1;
  int tabStop = 0;  // distance of tab stops in pixels
  TypedName typed;

  LRESULT respond(UINT message, WPARAM w, LPARAM l) override;
  void paint(CDC& dc) override;
  int itemCount() const override { return int(entries.size()); }
  OdString itemText(int item, int = 0) const override { return has(item) ? entries[size_t(item)].text : OdString(); }
  CRect revealItem(int item, int = 0) override;
  CRect checkBox(int item, bool& on) override;
  OdString state() const override;
  OdString tipAt(CPoint point) const override;

  bool hasChecks() const { return style & LBS_CHECKBOXES; }
  bool has(int index) const { return index >= 0 && index < int(entries.size()); }
  int add(int index, Entry entry, bool sorted);  // index -1: at the end; returns the index
  void remove(int index);
  void clear();
  int selection() const;  // first selected entry, or -1
  void selectOnly(int index);
  int find(int after, std::wstring_view text, bool whole) const;
  CRect entryRect(int index) const;
  int entryAt(CPoint point) const;
  int heightOf(int index) const;
  void reveal(int index);
  int firstAbove(int index) const;  // top entry to scroll to so that this entry is the last one visible

 protected:
  bool isMultiple() const { return style & LBS_EXTENDEDSEL; }
  virtual bool isSorted() const { return style & LBS_SORT; }
  virtual bool isOwnerDrawn() const { return style & (LBS_OWNERDRAWFIXED | LBS_OWNERDRAWVARIABLE); }
  virtual Window* asked() const { return parent; }  // window that receives owner-draw messages
  virtual int askedId() const { return id; }
  virtual HWND askedFor() const { return handle; }
  virtual void chosen(int code) { command(code); }  // notifies the parent after the user changed the selection
  void click(CPoint point);
  void press(int key);
  void drawEntry(CDC& dc, int index, const CRect& rect);
  bool isForMark(UINT message, LPARAM l);  // passes a message to the scroll bar; true if it was handled

 private:
  void selectFromAnchor(int index);
  int anchor_ = -1;
  bool isRefilled_ = false;
  SlimScrollBar mark_;
};

// Default drawing of an entry: picture, text, selection colours. Also used for the field of a combo box.
void drawPlainEntry(CDC& dc, const ListBoxWindow::Entry& entry, const CRect& rect, UINT state, int tabStop = 0);
