// Text of several lines with formats of its own: wrapped at a width, hung from one of nine points of its box.
#pragma once
#include "entities/entity.h"

class OdGiTextStyle;
struct TextFormat;
struct TextLayout;

// One run of equal format within a line.
struct OdDbMTextFragment {
  OdString text;
  OdGePoint3d location;  // left end of the baseline
  OdGeVector3d normal, direction;
  double height = 0, widthFactor = 1, obliqueAngle = 0;
  OdCmEntityColor color;
  OdString fontFile, typeface;
  bool bold = false, italic = false, underlined = false, overlined = false, strikethrough = false;
  bool endsLine = false, endsParagraph = false;
};

class OdDbMText : public OdDbEntity {
  ODRX_CLASS(OdDbMText, OdDbEntity)
 public:
  enum AttachmentPoint {
    kTopLeft = 1,
    kTopCenter,
    kTopRight,
    kMiddleLeft,
    kMiddleCenter,
    kMiddleRight,
    kBottomLeft,
    kBottomCenter,
    kBottomRight
  };
  enum FlowDirection { kLtoR = 1, kTtoB = 3, kByStyle = 5 };
  enum LineSpacingStyle { kAtLeast = 1, kExactly = 2 };
  enum ColumnType { kNoColumns = 0, kStaticColumns = 1, kDynamicColumns = 2 };

  const OdString& contents() const { return contents_; }  // with format codes
  OdResult setContents(const OdString& contents);
  OdString text() const;  // as it is read; paragraphs are separated by line ends

  const OdGePoint3d& location() const { return location_; }
  OdResult setLocation(const OdGePoint3d& point);
  OdGeVector3d normal() const override { return normal_; }
  OdResult setNormal(const OdGeVector3d& normal) override;
  const OdGeVector3d& direction() const { return direction_; }  // the X axis of the text
  OdResult setDirection(const OdGeVector3d& direction);
  double rotation() const;
  OdResult setRotation(double angle);
  AttachmentPoint attachment() const { return attachment_; }
  OdResult setAttachment(AttachmentPoint attachment);  // the location stays, so the text moves
  double width() const { return width_; }              // 0: lines are not wrapped
  OdResult setWidth(double width);
  double height() const { return definedHeight_; }  // of the box; 0: as high as the text
  OdResult setHeight(double height);
  double textHeight() const { return textHeight_; }
  OdResult setTextHeight(double height);
  OdDbObjectId textStyle() const { return style_; }
  OdResult setTextStyle(OdDbObjectId id);
  FlowDirection flowDirection() const { return flow_; }
  OdResult setFlowDirection(FlowDirection flow);
  LineSpacingStyle lineSpacingStyle() const { return spacingStyle_; }
  OdResult setLineSpacingStyle(LineSpacingStyle style);
  double lineSpacingFactor() const { return spacingFactor_; }
  OdResult setLineSpacingFactor(double factor);  // 0.25 … 4

  double actualWidth() const;  // as laid out
  double actualHeight() const;
  void getBoundingPoints(OdGePoint3dArray& corners) const;  // top left, top right, bottom left, bottom right

  // Columns side by side, each as wide; the lines go on in the next when one is full. A single one is none.
  struct Columns {
    int count = 1;  // 0: as many as the text needs
    double width = 0, gutter = 0;
    std::vector<double> heights;  // where each has its own; 0: the rest. Otherwise the height of the box counts
    bool reversed = false;        // from right to left
    bool operator==(const Columns&) const = default;
  };
  const Columns& columns() const { return columns_; }
  std::vector<OdString> columnContents() const;  // what stands in each as it is laid out, with the formats in force
  OdResult setColumns(const Columns& columns);
  OdResult getColumnType(int& type) const;
  OdResult setColumnType(int type);
  OdResult getColumnAutoHeight(bool& on) const;
  OdResult setColumnAutoHeight(bool on);

  // A mask behind the text.
  bool backgroundFillOn() const { return backgroundFill_; }
  OdResult setBackgroundFill(bool on);
  bool useBackgroundColorOn() const { return useBackgroundColor_; }
  OdResult setUseBackgroundColor(bool on);
  OdResult getBackgroundFillColor(OdCmColor& color) const;
  OdResult setBackgroundFillColor(const OdCmColor& color);
  OdResult getBackgroundScaleFactor(double& factor) const;
  OdResult setBackgroundScaleFactor(double factor);

  OdResult setShowBorders(bool on);

  // As if these were its contents, with the places of lines and letters, for whoever edits the text. The matrix leads
  // from there to the WCS.
  TextLayout layoutWhileEdited(const OdString& contents, OdGeMatrix3d& toWorld) const;

  // In reading order; the callback answers false to stop.
  void explodeFragments(const std::function<bool(const OdDbMTextFragment&)>& callback) const;

  void setDatabaseDefaults(OdDbDatabase* database = nullptr, bool doSubents = false) override;
  void matchProperties(const OdDbEntity& source, uint32_t flags) override;
  OdResult subExplode(OdDbEntityArray& pieces) const override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult getStretchPoints(OdGePoint3dArray& points) const override;
  OdResult getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint, const OdGePoint3d& lastPoint,
                          const OdGeMatrix3d& worldToEye, OdGePoint3dArray& points) const override;
  void regenerate() override;
  void resizeAnnotation(double factor) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;
  // The groups of this class alone, as an attribute of several lines holds them.
  void writeFields(OdDbDxfFiler& filer) const;
  void readFields(OdDbDxfFiler& filer);

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;

 private:
  template <class T>
  OdResult change(T& field, std::type_identity_t<T> value);
  TextFormat format() const;
  std::shared_ptr<const TextLayout> layout() const;
  const TextLayout& size() const;  // only its width and height count
  void writeRoom(OdDbDxfFiler& filer) const;
  void writeColumns(OdDbDxfFiler& filer) const;
  void readColumns(OdDbDxfFiler& filer);
  OdGeMatrix3d placementOf(const TextLayout& layout) const;
  OdGeMatrix3d placement() const;                   // from the layout, whose origin is the top left corner
  std::vector<OdGePoint3dArray> surrounds() const;  // corners of the background and the frame, of each column

  OdString contents_;
  OdGePoint3d location_;
  OdGeVector3d normal_{0, 0, 1}, direction_{1, 0, 0};
  double width_ = 0, definedHeight_ = 0, textHeight_ = 0, spacingFactor_ = 1, backgroundScale_ = 1.5;
  OdDbObjectId style_;
  AttachmentPoint attachment_ = kTopLeft;
  FlowDirection flow_ = kLtoR;
  LineSpacingStyle spacingStyle_ = kAtLeast;
  int columnType_ = kNoColumns;
  Columns columns_;
  bool columnAutoHeight_ = false, backgroundFill_ = false, useBackgroundColor_ = false, frame_ = false;
  OdCmColor backgroundColor_;
  mutable std::shared_ptr<const TextLayout> layout_;  // null: to be made anew
  mutable int layoutStyles_ = 0;                      // as of this revision of the styles
};
