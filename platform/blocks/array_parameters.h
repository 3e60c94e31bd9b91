// Parameters of associative arrays, with a class for each type. Angles are in degrees; points and directions are
// relative to the array's block.
#pragma once
#include <map>
#include <memory>

#include "core/text.h"
#include "database/id.h"
#include "geometry/nurbs.h"

class OdGeCurve3d;

// Maximum number of objects in an array: the setting MaxArray of the profile or environment. 0 if it is invalid.
int64_t mostArrayObjects();

class OdDbAssocArrayParameters {
 public:
  virtual ~OdDbAssocArrayParameters() = default;
  virtual std::unique_ptr<OdDbAssocArrayParameters> copy() const = 0;
  virtual const wchar_t* kind() const = 0;                                          // "Rectangular", "Polar" or "Path"
  static std::unique_ptr<OdDbAssocArrayParameters> create(std::wstring_view kind);  // null for an unknown type

  // All settings are named numbers; the functions below are shortcuts. The default is 0.
  double getValueParam(std::wstring_view name) const;
  void setValueParam(const OdString& name, double value) { values_[name] = value; }
  bool getGeomParam(std::wstring_view name, OdGePoint3d& point) const;  // false if it isn't set
  void setGeomParam(const OdString& name, const OdGePoint3d& point) { points_[name] = point; }
  const auto& values() const { return values_; }
  const auto& points() const { return points_; }

 protected:
  int count(std::wstring_view name) const;  // at least 1

 private:
  std::map<OdString, double, std::less<>> values_;
  std::map<OdString, OdGePoint3d, std::less<>> points_;
};

class OdDbAssocArrayCommonParameters : public OdDbAssocArrayParameters {
 public:
  int rowCount() const { return count(L"RowCount"); }
  void setRowCount(int n) { setValueParam(L"RowCount", n); }
  double rowSpacing() const { return getValueParam(L"RowSpacing"); }
  void setRowSpacing(double distance) { setValueParam(L"RowSpacing", distance); }
  double rowElevation() const { return getValueParam(L"RowElevation"); }  // height difference between adjacent rows
  void setRowElevation(double height) { setValueParam(L"RowElevation", height); }
  int levelCount() const { return count(L"LevelCount"); }
  void setLevelCount(int n) { setValueParam(L"LevelCount", n); }
  double levelSpacing() const { return getValueParam(L"LevelSpacing"); }
  void setLevelSpacing(double distance) { setValueParam(L"LevelSpacing", distance); }
  virtual int itemsPerRow() const = 0;

 protected:
  void setCommon(double rowSpacing, double levelSpacing, int rows, int levels, double elevation);
};

class OdDbAssocArrayRectangularParameters final : public OdDbAssocArrayCommonParameters {
 public:
  OdDbAssocArrayRectangularParameters(double columnSpacing = 200, double rowSpacing = 200, double levelSpacing = 200,
                                      int columns = 4, int rows = 3, int levels = 1, double rowElevation = 0,
                                      double axesAngle = 90);
  std::unique_ptr<OdDbAssocArrayParameters> copy() const override { return std::make_unique<ThisClass>(*this); }
  const wchar_t* kind() const override { return L"Rectangular"; }
  int itemsPerRow() const override { return columnCount(); }

  int columnCount() const { return count(L"ColumnCount"); }
  void setColumnCount(int n) { setValueParam(L"ColumnCount", n); }
  double columnSpacing() const { return getValueParam(L"ColumnSpacing"); }
  void setColumnSpacing(double distance) { setValueParam(L"ColumnSpacing", distance); }
  double axesAngle() const { return getValueParam(L"AxesAngle"); }

 private:
  using ThisClass = OdDbAssocArrayRectangularParameters;
};

// Rotates items around the point "Origin". The axis is "BaseNormal", by default the normal of the array.
class OdDbAssocArrayPolarParameters final : public OdDbAssocArrayCommonParameters {
 public:
  OdDbAssocArrayPolarParameters(double angleBetween = 60, double rowSpacing = 200, double levelSpacing = 200,
                                int items = 6, int rows = 1, int levels = 1, double rowElevation = 0);
  std::unique_ptr<OdDbAssocArrayParameters> copy() const override { return std::make_unique<ThisClass>(*this); }
  const wchar_t* kind() const override { return L"Polar"; }
  int itemsPerRow() const override { return itemCount(); }

  int itemCount() const { return count(L"ItemCount"); }
  void setItemCount(int n) { setValueParam(L"ItemCount", n); }
  double angleBetweenItems() const { return getValueParam(L"AngleBetweenItems"); }
  void setAngleBetweenItems(double degrees) { setValueParam(L"AngleBetweenItems", degrees); }
  double fillAngle() const { return getValueParam(L"FillAngle"); }
  void setFillAngle(double degrees) { setValueParam(L"FillAngle", degrees); }
  enum Direction { kClockwise = 0, kCounterClockwise = 1 };
  int direction() const { return int(getValueParam(L"Direction")); }
  void setDirection(int direction) { setValueParam(L"Direction", direction); }
  bool rotateItems() const { return getValueParam(L"RotateItems") != 0; }
  void setRotateItems(bool rotate) { setValueParam(L"RotateItems", rotate); }

 private:
  using ThisClass = OdDbAssocArrayPolarParameters;
};

class OdDbAssocArrayPathParameters final : public OdDbAssocArrayCommonParameters {
 public:
  OdDbAssocArrayPathParameters(double itemSpacing = 1, double rowSpacing = 1, double levelSpacing = 1, int items = 1,
                               int rows = 1, int levels = 1, double rowElevation = 0);
  std::unique_ptr<OdDbAssocArrayParameters> copy() const override { return std::make_unique<ThisClass>(*this); }
  const wchar_t* kind() const override { return L"Path"; }
  int itemsPerRow() const override { return itemCount(); }

  int itemCount() const { return count(L"ItemCount"); }
  void setItemCount(int n) { setValueParam(L"ItemCount", n); }
  double itemSpacing() const { return getValueParam(L"ItemSpacing"); }
  void setItemSpacing(double distance) { setValueParam(L"ItemSpacing", distance); }
  bool alignItems() const { return getValueParam(L"AlignItems") != 0; }
  void setAlignItems(bool align) { setValueParam(L"AlignItems", align); }
  enum Method { kDivide = 0, kMeasure = 1 };
  int method() const { return int(getValueParam(L"Method")); }
  void setMethod(int method) { setValueParam(L"Method", method); }
  bool fillPath() const { return getValueParam(L"FillPath") != 0; }
  void setFillPath(bool fill) { setValueParam(L"FillPath", fill); }
  double startOffset() const { return getValueParam(L"StartOffset"); }
  double endOffset() const { return getValueParam(L"EndOffset"); }
  bool pathDirection() const { return getValueParam(L"PathDirection") != 0; }
  void setPathDirection(bool forward) { setValueParam(L"PathDirection", forward); }

  // The path curve, and its shape at the last update.
  OdDbObjectId pathId() const { return pathId_; }
  void setPath(OdDbObjectId curve, const OdGeCurve3d& shape);
  void setPath(OdDbObjectId curve, OdGeNurbsData shape) {
    pathId_ = curve;
    path_ = std::move(shape);
  }
  const OdGeNurbsData& path() const { return path_; }
  int mostItems() const;  // how many fit on the path with the current spacing
  // Divided paths adjust the spacing; others adjust the number of items if the array fills the path.
  void fitToPath();

 private:
  using ThisClass = OdDbAssocArrayPathParameters;
  OdDbObjectId pathId_;
  OdGeNurbsData path_;
};
