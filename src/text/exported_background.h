// For other modules: the background, frame and highlight behind a multiline text that is being edited.
//
//   KvDbTextEditor editor(&mtext);
//   CBackground background(&editor);
//   background.highlightRects = {x, y, width, height};
//   document->transients().add(&background, TransientGraphics::kAsIs, currentGsView());
#pragma once
#include "core/array.h"
#include "database/id.h"
#include "geometry/point.h"
#include "graphics/drawable.h"

class OdDbMText;
class OdGiGeometry;
class OdGsNode;
class OdGsView;

// The text as it is laid out now. Positions are those that it would have if its direction were the X axis of the world.
class KvDbTextEditor {
 public:
  struct Rectangle {
    OdGePoint3d corner;  // top left
    double width, height;
  };
  struct Row {
    Rectangle box, line;  // around the whole text, around the letters of this row
  };
  explicit KvDbTextEditor(const OdDbMText* text) : text_(text) {}
  virtual ~KvDbTextEditor() = default;
  virtual const OdDbMText* text() const { return text_; }
  virtual std::vector<Row> rows(const OdGsView& view) const;

 private:
  const OdDbMText* text_;
};

class CBackground : public OdGiDrawable {
 public:
  explicit CBackground(KvDbTextEditor* editor);
  CBackground(const CBackground&);
  CBackground& operator=(const CBackground&);
  ~CBackground() override;

  // It is never stored and has no node in a display list.
  virtual bool isPersistent() const { return false; }
  virtual OdDbObjectId id() const { return {}; }
  virtual void setGsNode(OdGsNode*) {}
  virtual OdGsNode* gsNode() const { return nullptr; }

  void tranPoint(OdGePoint3d& point) const;  // rotates it about the text's location to the text's direction and normal
  void fillRect(OdGiGeometry& geometry, double x, double y, double z, double width, double height) const;
  void drawFrame(OdGiViewportDraw* draw, double x, double y, double z, double width, double height) const;

  OdArray<double> highlightRects;  // x, y, width and height of each rectangle

 protected:
  uint32_t subSetAttributes(OdGiDrawableTraits*) const override { return kDrawableNone; }
  bool subWorldDraw(OdGiWorldDraw*) const override { return false; }
  void subViewportDraw(OdGiViewportDraw* draw) const override;
  virtual OdDbStub* getStub() const { return nullptr; }

 private:
  KvDbTextEditor* editor_;  // may be null
};
