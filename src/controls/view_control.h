// Preview control that displays entities or a block, zoomed to fit. Attach it with DDX_Control to a "text", "picture"
// or "edit" of the layout.
//
//   preview_.show(std::move(line));               // takes ownership
//   preview_.showBlock(blockId);                  // a block definition, or the model space for a whole drawing
//   preview_.navigation = ViewControl::kAll;      // wheel zooms, middle button pans, left button orbits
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

  void show(std::unique_ptr<OdDbEntity> entity);  // replaces all others; null shows nothing
  void show(std::vector<std::unique_ptr<OdDbEntity>> entities);
  void replace(std::unique_ptr<OdDbEntity> entity);  // replaces all others, but keeps the view set by the user
  void add(std::unique_ptr<OdDbEntity> entity);      // in addition to the others
  void clear();

  // Zooms to fit; done automatically after show() and when the size changes.
  void fit();
  void fitTo(const OdGeExtents3d& region);       // the region instead of all objects, until clear()
  void lookFrom(const OdGeVector3d& direction);  // direction from the objects toward the viewer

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
  OdGeExtents3d region_;
  bool moved_ = false;  // the user has changed the view; keep it when the size changes
  int dragging_ = kNone;
  CPoint last_;
};

// Takes the place of an edit in the layout; shows one object in a region set by its owner.
class CKvEditDevice : public ViewControl {
 public:
  void showObjectInExtents(std::unique_ptr<OdDbEntity> object, const OdGePoint3d& min, const OdGePoint3d& max);
  void clearObject() { clear(); }
};
