// Design files (.dgn) of version 7, as they lie on disk: elements one after the other. What is damaged ends the file.
#pragma once
#include <array>
#include <cstdint>
#include <vector>

#include "core/text.h"
#include "geometry/point.h"

struct DgnElement {
  enum Type {
    kCell = 2,
    kLine = 3,
    kLineString = 4,
    kSettings = 5,
    kShape = 6,
    kTextNode = 7,
    kDesignSettings = 9,
    kCurve = 11,
    kComplexChain = 12,
    kComplexShape = 14,
    kEllipse = 15,
    kArc = 16,
    kText = 17,
    kSplinePoles = 21,
    kSplineKnots = 26,
    kSpline = 27,
    kSplineWeights = 28
  };
  static constexpr int kReferenceLevel = 9;  // of settings: another file to be seen with this one
  int type = 0, level = 0, lineStyle = 0, weight = 0, color = 0;
  bool isPart = false;  // of the cell, chain … before it
  size_t start = 0, size = 0;
};

class DesignFile {
 public:
  enum Result { kRead, kMissing, kNotSupported };
  Result read(const OdString& path);
  Result readBytes(std::string bytes);

  bool is3d = false, isCutOff = false;  // the mark of its end is missing
  OdString masterUnit, subUnit;
  double unitsPerSub = 1, subsPerMaster = 1;  // of resolution
  OdGePoint3d origin;
  std::vector<DgnElement> elements;
  static constexpr size_t kGround = 255;
  std::vector<std::array<uint8_t, 3>> colors;  // by colour number; empty without a table

  // Numbers of an element, by their offset in flat files. Beyond its end they are 0.
  int shortAt(const DgnElement& element, size_t offset) const;
  int64_t longAt(const DgnElement& element, size_t offset) const;
  double doubleAt(const DgnElement& element, size_t offset) const;
  uint8_t byteAt(const DgnElement& element, size_t offset) const;
  OdString textAt(const DgnElement& element, size_t offset, size_t length) const;
  OdGePoint3d pointAt(const DgnElement& element, size_t offset) const;  // of longs, in units of resolution
  size_t pointSize() const { return is3d ? 12 : 8; }

 private:
  void readSettings(const DgnElement& element);
  std::string bytes_;
};

// What there is to choose from and to map before a file is converted.
struct DgnFileInfo {
  struct Model {
    OdString name, masterUnit, subUnit;
  };
  OdString path;
  std::vector<Model> models;
  std::vector<OdString> levels, lineStyles;

  bool read(const OdString& file);
};
void reportUnsupportedDgnFile(const OdString& file, bool inMessageBox);
OdString dgnLevelName(int level);
int dgnUnit(const OdString& label);  // as INSUNITS has it; 0: none of ours
OdString dgnUnitName(const OdString& label);
