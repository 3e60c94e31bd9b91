// Table records of saved coordinate systems, saved views, and the tiled viewports of the Model tab.
#pragma once
#include "database/database.h"
#include "database/styles/view_values.h"
#include "database/symbol_tables.h"

// A named coordinate system: an origin, two axes and an origin for each orthographic view. Views
// copy its values through setUcs() instead of reading them from here each time.
class OdDbUCSTableRecord : public OdDbSymbolTableRecord {
  ODRX_CLASS(OdDbUCSTableRecord, OdDbSymbolTableRecord)
 public:
  const OdGePoint3d& origin() const { return origin_; }
  void setOrigin(const OdGePoint3d& origin);
  // The setter stores unit vectors, so a length passed to it is lost.
  const OdGeVector3d& xAxis() const { return xAxis_; }
  void setXAxis(const OdGeVector3d& axis);
  const OdGeVector3d& yAxis() const { return yAxis_; }
  void setYAxis(const OdGeVector3d& axis);
  // Origins of the six orthographic systems derived from this one.
  OdGePoint3d ucsBaseOrigin(OdDb::OrthographicView view) const;
  // Returns eInvalidInput for a view without orthographic axes and then changes nothing.
  OdResult setUcsBaseOrigin(const OdGePoint3d& origin, OdDb::OrthographicView view);

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  // Shared by dxfOutFields() and dxfInFields() so that both use the same groups. The base origins
  // are handled apart from it, as they come in pairs of number and point.
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  // Index 0 belongs to orthographic view 1.
  OdGePoint3d origin_, baseOrigins_[6];
  OdGeVector3d xAxis_{1, 0, 0}, yAxis_{0, 1, 0};
};

// The common part of saved views and Model tab viewports: it wraps one ViewValues and keeps its
// coordinate system fields consistent. It has no DXF methods of its own, since the two derived
// records store the same values under different groups.
class OdDbAbstractViewTableRecord : public OdDbSymbolTableRecord {
  ODRX_DECLARE(OdDbAbstractViewTableRecord)
 public:
  using View = ViewValues;
  const View& view() const { return view_; }
  void setView(const View& view);

  OdGePoint2d centerPoint() const { return view_.center; }
  void setCenterPoint(OdGePoint2d center);
  double height() const { return view_.height; }
  void setHeight(double height);
  double width() const { return view_.width; }
  void setWidth(double width);
  const OdGePoint3d& target() const { return view_.target; }
  void setTarget(const OdGePoint3d& target);
  const OdGeVector3d& viewDirection() const { return view_.direction; }
  void setViewDirection(const OdGeVector3d& direction);
  // Fails with eInvalidInput if the view has no orthographic axes.
  OdResult setViewDirection(OdDb::OrthographicView view);
  bool isViewOrthographic(OdDb::OrthographicView& view) const;
  void setViewTwist(double angle);
  double lensLength() const { return view_.lensLength; }
  void setLensLength(double length);
  void setFrontClipDistance(double distance);
  void setBackClipDistance(double distance);
  void setPerspectiveEnabled(bool enabled);
  OdDbObjectId visualStyle() const { return view_.visualStyle; }
  void setVisualStyle(OdDbObjectId id);

  void getUcs(OdGePoint3d& origin, OdGeVector3d& xAxis, OdGeVector3d& yAxis) const;
  bool isUcsOrthographic(OdDb::OrthographicView& view) const;
  // Null unless the system was last set by the id of a table record or read with one.
  OdDbObjectId ucsName() const { return view_.ucsId; }
  void setUcs(const OdGePoint3d& origin, const OdGeVector3d& xAxis, const OdGeVector3d& yAxis);
  OdResult setUcs(OdDb::OrthographicView view);
  OdResult setUcs(OdDbObjectId ucs);
  void setUcsToWorld();

 protected:
  // Gives the DXF readers direct access, without the write check that the setters make.
  View& viewToRead() { return view_; }

 private:
  View view_;
};

// A named view. Layout, annotation scale, category and layer state are carried as extended data,
// so xData() and setXData() work as a pair and must agree on the order of the items.
class OdDbViewTableRecord : public OdDbAbstractViewTableRecord {
  ODRX_CLASS(OdDbViewTableRecord, OdDbAbstractViewTableRecord)
 public:
  bool isPaperspaceView() const { return paperSpace_; }
  void setIsPaperspaceView(bool paper);
  // Looked up at each call, as a layout that was read may still be known by its handle only.
  OdDbObjectId getLayout() const { return layout_.in(database()); }
  void setLayout(OdDbObjectId id);
  const OdString& getCategoryName() const { return category_; }
  void setCategoryName(const OdString& name);
  const OdString& getLayerState() const { return layerState_; }
  void setLayerState(const OdString& name);
  bool isUcsAssociatedToView() const { return hasUcs_; }
  void associateUcsToView();
  void disassociateUcsFromView();
  OdDbObjectId annotationScale() const { return scale_.in(database()); }
  void setAnnotationScale(OdDbObjectId scale);

  // Adds a block built from the fields to what the base class returns, if any of them is set.
  OdResBufList xData(const OdString& application = {}) const override;
  // Takes our block out into the fields and hands the rest to the base class.
  OdResult setXData(const OdResBufList& data) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  // Registers the application name for the extended data, if there will be any.
  void subClose() override;

 private:
  bool hasMore() const;

  // A reference to an object that comes later in the file. It is stored as a handle while the view is being read, as
  // the view has no drawing yet.
  struct Reference {
    OdDbObjectId id;
    // Used only while id is null.
    OdDbHandle read;
    // A known id wins. Otherwise the handle is resolved in the drawing, and without a drawing the
    // result is the null id.
    OdDbObjectId in(OdDbDatabase* drawing) const { return id || !drawing ? id : drawing->getOdDbObjectId(read); }
    // Works in both states, so a view can be written again before its references are resolved.
    OdDbHandle handle() const { return id ? id.handle() : read; }
    bool operator==(const Reference&) const = default;
  };

  Reference layout_, scale_;
  OdString category_, layerState_;
  // hasUcs_ decides whether the coordinate system held in the view is written at all.
  bool paperSpace_ = false, hasUcs_ = false;
};

// A tiled viewport: the common view plus its own display settings. In memory the width is a real
// width like that of a saved view; only DXF has the ratio.
class OdDbViewportTableRecord : public OdDbAbstractViewTableRecord {
  ODRX_CLASS(OdDbViewportTableRecord, OdDbAbstractViewTableRecord)
 public:
  using Settings = ViewportValues;
  const Settings& settings() const { return settings_; }
  void setSettings(const Settings& settings);

  // Only earlier records with the same name raise the number; those with other names don't.
  int number() const;  // position in the table plus 2
  int circleSides() const { return settings_.circleSides; }
  // Limited to 1 to 20000.
  void setCircleSides(int sides);
  void setIconEnabled(bool enabled);
  bool iconAtOrigin() const { return settings_.iconAtOrigin; }
  void setIconAtOrigin(bool atOrigin);
  OdGePoint2d lowerLeftCorner() const { return settings_.lowerLeft; }
  OdGePoint2d upperRightCorner() const { return settings_.upperRight; }

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  Settings settings_;
};
