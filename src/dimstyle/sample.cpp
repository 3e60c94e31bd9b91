#include "dimstyle/sample.h"

#include "annotation/angular_dimension.h"
#include "annotation/linear_dimension.h"
#include "annotation/ordinate_dimension.h"
#include "annotation/radial_dimension.h"
#include "database/styles/text_style.h"
#include "dimstyle/edited_style.h"
#include "dimstyle/records.h"
#include "drag/preview_entity.h"
#include "editor/document.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/line.h"

namespace {

constexpr double sampleTextHeight = 0.18, radius = 0.504585;
constexpr int partColor = 42;
const OdGePoint3d corners[] = {{0.39095, 0.8045, 0}, {0.39095, 2, 0}, {1.40685, 2, 0}, {1.40685, 1.75, 0},
                               {2.40685, 1.75, 0},   {3.41728, 0, 0}, {1.1955, 0, 0}};
const OdGePoint3d center{1.1955, 0.8045, 0};

class Sample {
 public:
  explicit Sample(const EditedStyle& style) : style_(style) {}
  std::unique_ptr<OdDbEntity> draw();

 private:
  void drawPart();
  void drawLinear();
  void drawAngular();
  void drawRound();
  void drawOrdinates();
  double scale() const;

  template <class T>
  T& add() {
    auto entity = std::make_unique<T>();
    T& added = *entity;
    entities_.push_back(std::move(entity));
    return added;
  }
  // Uses the child style for this type of dimension, if there is one.
  template <class T>
  T& addDimension(DimStyleUse use) {
    T& dimension = add<T>();
    Opened<OdDbDimStyleTableRecord> child;
    if (!style_.isOverride && dimStyleUse(style_.name) == DimStyleUse::kAll)
      child = open<OdDbDimStyleTableRecord>(dimStyleNamed(childStyleName(style_.name, use)));
    dimension.setDimstyleData(child ? *child : style_.values);
    return dimension;
  }

  const EditedStyle& style_;
  OdDbEntityArray entities_;
};

// Scales the part instead of the dimensions, so that the style is drawn with its real values.
double Sample::scale() const {
  double height = style_.values.dimtxt();
  if (auto font = open<OdDbTextStyleTableRecord>(style_.values.dimtxsty()); font && font->textSize() > 0)
    height = font->textSize();
  const double overall = style_.values.dimscale();
  return (height > 0 ? height : sampleTextHeight) * (overall > 0 ? overall : 1) / sampleTextHeight;
}

void Sample::drawPart() {
  for (size_t i = 1; i < std::size(corners); ++i) {
    auto& line = add<OdDbLine>();
    line.setStartPoint(corners[i - 1]);
    line.setEndPoint(corners[i]);
  }
  auto& hole = add<OdDbCircle>();
  hole.setCenter(center);
  hole.setRadius(radius);
  auto& round = add<OdDbArc>();
  round.setCenter(center);
  round.setRadius(center.y);
  round.setStartAngle(OdaPI);
  round.setEndAngle(1.5 * OdaPI);
  for (const auto& entity : entities_) entity->setColorIndex(partColor);
}

void Sample::drawLinear() {
  auto& top = addDimension<OdDbRotatedDimension>(DimStyleUse::kLinear);
  top.setXLine1Point(corners[1]);
  top.setXLine2Point(corners[2]);
  top.setDimLinePoint({1.40685, 2.5064, 0});
  const auto addAligned = [this](const OdGePoint3d& from, const OdGePoint3d& to, const OdGePoint3d& line) {
    auto& dimension = addDimension<OdDbAlignedDimension>(DimStyleUse::kLinear);
    dimension.setXLine1Point(from);
    dimension.setXLine2Point(to);
    dimension.setDimLinePoint(line);
  };
  addAligned(corners[0], corners[1], {-0.38159, 0.8045, 0});
  addAligned(corners[5], corners[4], {3.86612, 0.2591, 0});
}

void Sample::drawAngular() {
  auto& angle = addDimension<OdDb2LineAngularDimension>(DimStyleUse::kAngular);
  angle.setXLine1Start(corners[6]);
  angle.setXLine1End(corners[5]);
  angle.setXLine2Start(corners[5]);
  angle.setXLine2End(corners[4]);
  angle.setArcPoint({2.4466, 0.81444, 0});
}

void Sample::drawRound() {
  if (dimStyleUse(style_.name) == DimStyleUse::kDiameter) {
    auto& diameter = addDimension<OdDbDiametricDimension>(DimStyleUse::kDiameter);
    const OdGeVector3d half{0.36771, 0.34554, 0};
    diameter.setChordPoint(center + half);
    diameter.setFarChordPoint(center - half);
  } else {
    auto& round = addDimension<OdDbRadialDimension>(DimStyleUse::kRadius);
    round.setCenter(center);
    round.setChordPoint({0.6266, 0.2356, 0});
  }
}

void Sample::drawOrdinates() {
  for (const bool isX : {true, false}) {
    auto& ordinate = addDimension<OdDbOrdinateDimension>(DimStyleUse::kOrdinate);
    if (isX)
      ordinate.useXAxis();
    else
      ordinate.useYAxis();
    ordinate.setDefiningPoint(center);
    ordinate.setLeaderEndPoint(isX ? OdGePoint3d(1.1955, 2.14593, 0) : OdGePoint3d(2.61809, 0.49017, 0));
  }
}

std::unique_ptr<OdDbEntity> Sample::draw() {
  drawPart();
  const DimStyleUse use = dimStyleUse(style_.name);
  const bool isGeneral = style_.isOverride || use == DimStyleUse::kAll || use == DimStyleUse::kLeader;
  if (isGeneral || use == DimStyleUse::kLinear) drawLinear();
  if (isGeneral || use == DimStyleUse::kAngular) drawAngular();
  if (isGeneral || use == DimStyleUse::kRadius || use == DimStyleUse::kDiameter) drawRound();
  if (use == DimStyleUse::kOrdinate) drawOrdinates();

  const OdGeMatrix3d larger = OdGeMatrix3d::scaling(scale());
  for (const auto& entity : entities_) entity->transformBy(larger);
  auto sample = std::make_unique<PakEntity>();
  sample->fillFromEntities(std::move(entities_));
  return sample;
}

}  // namespace

std::unique_ptr<OdDbEntity> dimStyleSample(const EditedStyle& style) { return Sample(style).draw(); }
