// Reads design files (.dgn) of version 7, which are a sequence of elements. Stops at the first damaged element.
#pragma once
#include <array>
#include <cstdint>
#include <vector>

#include "core/text.h"
#include "geometry/matrix.h"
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
  static constexpr int kReferenceLevel = 9;  // level of kSettings elements that are references to another file
  int type = 0, level = 0, lineStyle = 0, weight = 0, color = 0;
  bool isPart = false;  // belongs to the preceding group, for example a cell or chain
  size_t start = 0, size = 0;
};

// Another file that the design shows.
struct DgnReference {
  OdString file;        // as stored, perhaps with folders of another computer
  OdGeMatrix3d toHere;  // between the coordinates of both files, in their units of resolution
};

class DesignFile {
 public:
  enum Result { kRead, kMissing, kNotSupported };
  Result read(const OdString& path);
  Result readBytes(std::string bytes);

  bool is3d = false, isCutOff = false;  // isCutOff: the end mark is missing
  OdString masterUnit, subUnit;
  double unitsPerSub = 1, subsPerMaster = 1;  // one sub-unit in units of resolution; one master unit in sub-units
  OdGePoint3d origin;
  std::vector<DgnElement> elements;
  static constexpr size_t kGround = 255;
  std::vector<std::array<uint8_t, 3>> colors;  // RGB by colour number; empty if the file has no colour table

  // Read a value of an element. The offset is in bytes from the start of the element. Return 0 beyond its end.
  int shortAt(const DgnElement& element, size_t offset) const;
  int64_t longAt(const DgnElement& element, size_t offset) const;
  double doubleAt(const DgnElement& element, size_t offset) const;
  uint8_t byteAt(const DgnElement& element, size_t offset) const;
  OdString textAt(const DgnElement& element, size_t offset, size_t length) const;
  OdGePoint3d pointAt(const DgnElement& element, size_t offset) const;  // integer coordinates in units of resolution
  std::vector<DgnReference> references() const;
  size_t pointSize() const { return is3d ? 12 : 8; }

 private:
  void readSettings(const DgnElement& element);
  std::string bytes_;
};

// Summary of a file for the import dialog: models, and the names to map.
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
int dgnUnit(const OdString& label);  // value for INSUNITS, or 0 if there is no equivalent
OdString dgnUnitName(const OdString& label);
