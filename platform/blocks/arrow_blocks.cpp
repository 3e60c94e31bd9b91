// Creates the blocks of the standard arrowheads: one unit long, with the tip at the origin, pointing along X.
#include "database/block_record.h"
#include "database/database.h"
#include "database/styles/dimension_settings.h"
#include "database/upcalls.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/line.h"
#include "entities/polyline.h"
#include "entities/solid.h"

namespace {

class ArrowDrawing {
 public:
  explicit ArrowDrawing(OdDbBlockTableRecord& block) : block_(block) {}
  void draw(int arrowhead);

 private:
  using Points = std::initializer_list<OdGePoint2d>;

  void line(OdGePoint2d from, OdGePoint2d to) { add(OdDbLine({from.x, from.y, 0}, {to.x, to.y, 0})); }
  void tail(double from) { line({from, 0}, {-1, 0}); }
  void ring(double radius) { add(OdDbCircle({0, 0, 0}, OdGeVector3d::kZAxis, radius)); }
  void arc(OdGePoint3d center, double from, double to) {
    add(OdDbArc(center, 0.4542, from * OdaPI / 180, to * OdaPI / 180));
  }
  void triangle() {
    line({-1, 0.1667}, {0, 0});
    line({-1, -0.1667}, {0, 0});
    line({-1, 0.1667}, {-1, -0.1667});
  }
  // Filled shapes have the default lineweight.
  void stroke(Points points, double width, double bulge = 0) {
    OdDbPolyline polyline;
    for (OdGePoint2d point : points) polyline.addVertexAt(polyline.numVerts(), point, bulge, width, width);
    polyline.setClosed(bulge != 0);
    polyline.setConstantWidth(width);
    add(std::move(polyline), OdDb::kLnWtByLayer);
  }
  void disc(double x) { stroke({{-x, 0}, {x, 0}}, 0.5, 1); }
  void solid(OdGePoint3d a, OdGePoint3d b, OdGePoint3d c, OdGePoint3d d) {
    add(OdDbSolid(a, b, c, d), OdDb::kLnWtByLayer);
  }

  template <class T>
  void add(T shape, OdDb::LineWeight weight = OdDb::kLnWtByBlock) {
    auto entity = std::make_unique<T>(std::move(shape));
    entity->setLayer(block_.database()->getLayerZeroId());
    entity->setColorIndex(0);
    entity->setLinetype(block_.database()->getLinetypeByBlockId());
    entity->setLineWeight(weight);
    entity->setTransparency(OdCmTransparency(OdCmTransparency::kByBlock << 24));
    block_.appendOdDbEntity(std::move(entity));
  }

  OdDbBlockTableRecord& block_;
};

void ArrowDrawing::draw(int arrowhead) {
  switch (arrowhead) {
    case 1:  // _ClosedBlank
      return triangle();
    case 2:  // _Closed
      triangle();
      return tail(0);
    case 3:  // _Dot
      disc(0.25);
      return tail(-0.5);
    case 4:  // _ArchTick
      return stroke({{-0.5, -0.5}, {0.5, 0.5}}, 0.15);
    case 5:  // _Oblique
      return line({-0.5, -0.5}, {0.5, 0.5});
    case 6:  // _Open
      line({-1, 0.1667}, {0, 0});
      line({-1, -0.1667}, {0, 0});
      return tail(0);
    case 7:  // _Origin
      ring(0.5);
      return tail(0);
    case 8:  // _Origin2
      ring(0.5);
      ring(0.25);
      return tail(-0.5);
    case 9:  // _Open90
      line({-0.5, 0.5}, {0, 0});
      line({0, 0}, {-0.5, -0.5});
      return tail(0);
    case 10:  // _Open30
      line({-1, 0.2679}, {0, 0});
      line({0, 0}, {-1, -0.2679});
      return tail(0);
    case 11:  // _DotSmall
      return disc(0.0625);
    case 12:  // _DotBlank
      ring(0.5);
      return tail(-0.5);
    case 13:  // _Small
      return ring(0.25);
    case 14:  // _BoxBlank
      line({-0.5, -0.5}, {0.5, -0.5});
      line({0.5, -0.5}, {0.5, 0.5});
      line({0.5, 0.5}, {-0.5, 0.5});
      line({-0.5, 0.5}, {-0.5, -0.5});
      return tail(-0.5);
    case 15:  // _BoxFilled
      solid({-0.5, 0.5, 0}, {0.5, 0.5, 0}, {-0.5, -0.5, 0}, {0.5, -0.5, 0});
      return tail(-0.5);
    case 16:  // _DatumBlank
      line({0, 0.5774}, {-1, 0});
      line({-1, 0}, {0, -0.5774});
      return line({0, -0.5774}, {0, 0.5774});
    case 17:  // _DatumFilled
      return solid({0, 0.5774, 0}, {-1, 0, 0}, {0, -0.5774, 0}, {0, -0.5774, 0});
    case 18:  // _Integral
      arc({0.4449, -0.0913, 0}, 102, 168);
      return arc({-0.4449, 0.0913, 0}, 282, 348);
    default:;  // _None is empty
  }
}

}  // namespace

OdDbObjectId makeArrowBlock(int arrowhead, OdDbDatabase* database) {
  return findOrMakeBlock(arrowheadBlocks[arrowhead], database,
                         [&](OdDbBlockTableRecord& block) { ArrowDrawing(block).draw(arrowhead); });
}
