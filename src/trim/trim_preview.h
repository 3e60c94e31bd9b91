// Shows the result for the object under the cursor while TRIM and EXTEND wait for a pick.
#pragma once
#include "editor/monitors.h"
#include "editor/selection_preview.h"
#include "graphics/drawable.h"
#include "trim/cut.h"

class CKvTrimCmd;

// Records the last two points in UCS, which are the corners of a selection window.
class WindowCorners final : public KvEdInputContextReactor {
 public:
  WindowCorners();
  ~WindowCorners() override;
  WindowCorners(const WindowCorners&) = delete;
  const OdGePoint3d& first() const { return points_[0]; }
  const OdGePoint3d& second() const { return points_[1]; }
  bool isHalfOpen() const { return isHalfOpen_; }  // only the first corner is specified

 private:
  void endGetPoint(HostStatus status, const OdGePoint3d& point, const OdString& text) override;
  OdGePoint3d points_[2];
  bool isHalfOpen_ = false;
};

// Icon at the cursor: a cross for trimming, a lock for locked layers, or a "no" sign if nothing would happen.
class COperationMarker final : public OdGiDrawable {
 public:
  enum Kind { kNothing = 0, kTrim = 1, kExtend = 2, kLocked = 3, kUnknown = 4 };  // kUnknown has no icon
  COperationMarker(Kind kind, const OdGePoint3d& position) : kind_(kind), position_(position) {}

 private:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  Kind kind_;
  OdGePoint3d position_;
};

class CTrimExtendPreview final : public KvSelectionPreview {
 public:
  CTrimExtendPreview(const CKvTrimCmd& command, bool trims, const WindowCorners& corners)
      : command_(command), trims_(trims), corners_(corners) {}
  ~CTrimExtendPreview() override;
  CTrimExtendPreview(const CTrimExtendPreview&) = delete;

 private:
  bool preview(const SelectedObject* under, const OdGePoint3d& cursor) override;
  COperationMarker::Kind show(const SelectedObject& object);
  void add(std::unique_ptr<const OdGiDrawable> drawable, int mode);
  void clear();

  const CKvTrimCmd& command_;
  const bool trims_;
  const WindowCorners& corners_;
  std::vector<std::unique_ptr<const OdGiDrawable>> shown_;
  const PreviewWhileSelecting isAsked_{*this};
};
