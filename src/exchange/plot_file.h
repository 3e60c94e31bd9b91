// Parses HPGL/2 plot files: pen movements and filled polygons. Printer commands around the drawing are skipped.
#pragma once
#include <bitset>
#include <string>
#include <vector>

#include "core/wintypes.h"
#include "geometry/point.h"

struct PlotPen {
  double width = 1;    // in millimetres
  COLORREF color = 0;  // red in the low byte
};

// Receives the parsed graphics. Points are in millimetres on paper.
class CTARNInputInterface {
 public:
  virtual ~CTARNInputInterface() = default;
  virtual void setPen(const PlotPen& pen) = 0;
  // Between beginPolygon() and endPolygon(): a ring of the polygon.
  virtual void addPolyline(const std::vector<OdGePoint2d>& points) = 0;
  virtual void beginPolygon() = 0;
  virtual void endPolygon() = 0;
  virtual void fillPolygon() = 0;
};

enum class PlotFault { kBadPolyline, kCutOff };

class CFilePLT {
 public:
  // Called for errors, with the invalid bytes.
  using Report = std::function<void(PlotFault fault, const std::string& text)>;
  CFilePLT(std::string_view file, CTARNInputInterface& drawing, Report report)
      : file_(file), drawing_(drawing), report_(std::move(report)) {}
  void read();  // stops early when Esc is pressed
  int labelsLeftOut() const { return labels_; }
  int shapesLeftOut() const { return shapes_; }  // unsupported arcs, circles, curves and rectangles
  // True if the file uses its own units and leaves the size of the plot to the plotter.
  bool isSizeUnknown() const { return isSizeUnknown_; }

 private:
  enum PolygonMode { kInPolygon = 0, kRingClosed = 1, kNoPolygon = 2 };
  enum class Next { kNumber, kInstruction, kEnd };
  enum Scaling { kPlotterUnits, kFill, kFillEvenly, kFactors };
  struct Placing {
    Scaling scaling = kPlotterUnits;
    OdGePoint2d range, frame{1, 1};  // range of user units and the frame that it fills, or scale factors
    OdGePoint2d part{1, 1};
    double degrees = 0;
  };

  bool isAtEnd() const { return at_ >= file_.size(); }
  void skipEscape();
  void skipLabel();
  void readInstruction();

  Next nextNumber(double& value);
  std::vector<double> numbers();
  bool numberAtOnce(int& value, bool& given);

  void readCoordinates();
  void leaveOutCurve(std::string_view name, const std::vector<double>& values);
  void readEncoded();
  bool encodedNumber(bool sevenBits, int& value);
  void setPolygonMode(int mode);
  void selectPen(int number);
  void definePen(const std::vector<double>& values);
  void setPenWidth(const std::vector<double>& values);
  void place(std::string_view instruction, const std::vector<double>& values);

  void moveTo();  // with the pen up
  void lineTo();
  void flush();
  void applyPen();
  OdGePoint2d placed() const;

  const std::string_view file_;
  CTARNInputInterface& drawing_;
  const Report report_;
  size_t at_ = 0;

  double x_ = 0, y_ = 0;  // in plotter units
  Placing placing_;
  std::array<double, 4> matrix_{1, 0, 0, 1};  // x' = x m0 + y m2, y' = x m1 + y m3
  bool isSizeUnknown_ = false;
  std::vector<OdGePoint2d> line_, ring_;  // points of the current line and polygon ring
  bool isAbsolute_ = true, isUp_ = false;
  int mode_ = kNoPolygon;
  std::map<int, PlotPen> pens_;
  PlotPen pen_;
  bool isPenNew_ = false;  // not passed to drawing_ yet
  char labelEnd_ = 3;
  std::bitset<256> endless_;  // terminators that don't occur in the rest of the file
  int labels_ = 0, shapes_ = 0;
};
