// Multiline text with inline formatting. Lines are wrapped at a given width, and the text box is attached to the
// insertion point at one of nine positions.
#pragma once
#include "entities/entity.h"

class OdGiTextStyle;
struct TextFormat;
struct TextLayout;

// A run of text with uniform formatting within one line.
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

  const OdString& contents() const { return contents_; }  // including format codes
  OdResult setContents(const OdString& contents);
  OdString text() const;  // plain text without format codes, paragraphs separated by line breaks

  const OdGePoint3d& location() const { return location_; }
  OdResult setLocation(const OdGePoint3d& point);
  OdGeVector3d normal() const override { return normal_; }
  OdResult setNormal(const OdGeVector3d& normal) override;
  const OdGeVector3d& direction() const { return direction_; }  // the X axis of the text
  OdResult setDirection(const OdGeVector3d& direction);
  double rotation() const;
  OdResult setRotation(double angle);
  AttachmentPoint attachment() const { return attachment_; }
  OdResult setAttachment(AttachmentPoint attachment);  // keeps the location, so the text moves
  double width() const { return width_; }              // 0: no wrapping
  OdResult setWidth(double width);
  double height() const { return definedHeight_; }  // of the text box; 0: fits the text
  OdResult setHeight(double height);
  double textHeight() const { return textHeight_; }
  OdResult setTextHeight(double height);  // letters with a height of their own keep their proportion to it
  OdDbObjectId textStyle() const { return style_; }
  OdResult setTextStyle(OdDbObjectId id);
  FlowDirection flowDirection() const { return flow_; }
  OdResult setFlowDirection(FlowDirection flow);
  LineSpacingStyle lineSpacingStyle() const { return spacingStyle_; }
  OdResult setLineSpacingStyle(LineSpacingStyle style);
  double lineSpacingFactor() const { return spacingFactor_; }
  OdResult setLineSpacingFactor(double factor);  // 0.25 to 4

  double actualWidth() const;  // measured from the layout
  double actualHeight() const;
  void getBoundingPoints(OdGePoint3dArray& corners) const;  // top left, top right, bottom left, bottom right

  // Columns of equal width, side by side. Text that doesn't fit continues in the next column. A count of 1 means no
  // columns.
  struct Columns {
    int count = 1;  // 0: as many as needed
    double width = 0, gutter = 0;
    // Individual heights, 0 for "remaining text"; if empty, all columns have the height of the text box.
    std::vector<double> heights;
    bool reversed = false;  // from right to left
    bool operator==(const Columns&) const = default;
  };
  const Columns& columns() const { return columns_; }
  // Text of each column as laid out, starting with the format codes in force there.
  std::vector<OdString> columnContents() const;
  OdResult setColumns(const Columns& columns);
  // In files a single column has a type and a width, too: other programs may let the text grow into further ones.
  int storedColumnType() const { return columnType_; }
  Columns storedColumns() const;
  OdResult getColumnType(int& type) const;
  OdResult setColumnType(int type);
  OdResult getColumnAutoHeight(bool& on) const;
  OdResult setColumnAutoHeight(bool on);

  // Background mask behind the text.
  bool backgroundFillOn() const { return backgroundFill_; }
  OdResult setBackgroundFill(bool on);
  bool useBackgroundColorOn() const { return useBackgroundColor_; }
  OdResult setUseBackgroundColor(bool on);
  OdResult getBackgroundFillColor(OdCmColor& color) const;
  OdResult setBackgroundFillColor(const OdCmColor& color);
  OdResult getBackgroundScaleFactor(double& factor) const;
  OdResult setBackgroundScaleFactor(double factor);

  OdResult setShowBorders(bool on);

  // For the text editor: lays out `contents` as if it were the text of this object, with line and letter positions.
  // toWorld transforms layout coordinates to the WCS.
  TextLayout layoutWhileEdited(const OdString& contents, OdGeMatrix3d& toWorld) const;

  // Calls `callback` for each fragment in reading order until it returns false.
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
  // Only the groups of this class. Multiline attributes contain them, too.
  void writeFields(OdDbDxfFiler& filer) const;
  void readFields(OdDbDxfFiler& filer);
  void readColumns(OdDbDxfFiler& filer);  // scale representations contain the same groups

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;

 private:
  template <class T>
  OdResult change(T& field, std::type_identity_t<T> value);
  TextFormat format() const;
  std::shared_ptr<const TextLayout> layout() const;
  const TextLayout& size() const;  // only width and height are valid
  void writeRoom(OdDbDxfFiler& filer) const;
  void writeColumns(OdDbDxfFiler& filer) const;
  OdGeMatrix3d placementOf(const TextLayout& layout) const;
  OdGeMatrix3d placement() const;                   // from layout coordinates, whose origin is the top left corner
  std::vector<OdGePoint3dArray> surrounds() const;  // corners of the background and frame, per column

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
  mutable std::shared_ptr<const TextLayout> layout_;  // null: needs recalculation
  mutable int layoutStyles_ = 0;                      // revision of the text styles that layout_ is based on
};
