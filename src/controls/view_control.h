// Shows drawing objects in a dialog: objects of its own, or everything in a block, fitted to the control. Bind it to a
// "text", "picture" or "edit" of the layout with DDX_Control.
//
//   preview_.show(std::move(line));               // it keeps the line
//   preview_.showBlock(blockId);                  // a block definition; the model space for a whole drawing
//   preview_.navigation = ViewControl::kAll;      // wheel: nearer; middle button: moves; left button: turns
#pragma once
#include <memory>

#include "core/color.h"
#include "graphics/view.h"
#include "windows/controls.h"

class OdDbEntity;

class ViewControl : public CStatic {
 public:
  ViewControl();
  ~ViewControl() override;

  void show(std::unique_ptr<OdDbEntity> entity);  // alone; null: nothing
  void show(std::vector<std::unique_ptr<OdDbEntity>> entities);
  void replace(std::unique_ptr<OdDbEntity> entity);  // by its next form: the user's view stays
  void add(std::unique_ptr<OdDbEntity> entity);      // to those that are shown
  void clear();

  void fit();                                    // all of it, after each call of show and each new size by itself
  void lookFrom(const OdGeVector3d& direction);  // from the objects towards the viewer

  OdGsView& view() { return view_; }
  const std::vector<std::unique_ptr<OdDbEntity>>& entities() const { return entities_; }
  bool isEmpty() const { return entities_.empty() && block_.isNull(); }

  enum Navigation { kNone = 0, kZoom = 1, kPan = 2, kOrbit = 4, kAll = 7 };
  int navigation = kNone;
  double margin = 1.05;
  COLORREF background = 0, emptyBackground = 0x7D7D7D;

 protected:
  void OnPaint() override;
  void OnSize(UINT type, int width, int height) override;
  BOOL OnMouseWheel(int delta, CPoint at) override;
  void OnLButtonDown(UINT flags, CPoint at) override;
  void OnLButtonUp(UINT flags, CPoint at) override;
  void OnMouseMove(UINT flags, CPoint at) override;
  LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;

 private:
  void startDrag(int kind, CPoint at);
  void endDrag();

  std::vector<std::unique_ptr<OdDbEntity>> entities_;
  OdDbObjectId block_;
  OdGsView view_;
  bool moved_ = false;  // by the user: a new size keeps his view
  int dragging_ = kNone;
  CPoint last_;
};

// Over an edit of the layout: one object in a region that its owner tells.
class CKvEditDevice : public ViewControl {
 public:
};
