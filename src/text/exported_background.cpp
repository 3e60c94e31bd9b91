#include "text/exported_background.h"

#include "editor/screen_picture.h"
#include "entities/mtext.h"
#include "graphics/draw.h"
#include "graphics/text_layout.h"

// From the positions of KvDbTextEditor to world coordinates.
static OdGeMatrix3d rotationOf(const OdDbMText& text) {
  const OdGeVector3d toText = text.location().asVector(), x = text.direction(), z = text.normal();
  return OdGeMatrix3d::translation(toText) *
         OdGeMatrix3d::coordSystem(OdGePoint3d::kOrigin, x, z.crossProduct(x).normal(), z) *
         OdGeMatrix3d::translation(-toText);
}

std::vector<KvDbTextEditor::Row> KvDbTextEditor::rows(const OdGsView&) const {
  const OdDbMText* text = this->text();
  if (!text) return {};
  OdGeMatrix3d toWorld;
  const TextLayout layout = text->layoutWhileEdited(text->contents(), toWorld);
  const OdGePoint3d corner = rotationOf(*text).inverse() * toWorld * OdGePoint3d::kOrigin;
  std::vector<Row> rows;
  for (const TextLayout::Line& line : layout.lines) {
    const double above = line.height * 4 / 3, below = line.height / 3;
    rows.push_back({{corner, layout.width, layout.height},
                    {corner + OdGeVector3d(line.start.x, line.start.y + above, 0), 0, above + below}});
  }
  for (const TextLayout::Piece& piece : layout.pieces) {
    double& width = rows[piece.line].line.width;
    width = std::max(width, piece.position.x + piece.width - layout.lines[piece.line].start.x);
  }
  return rows;
}

CBackground::CBackground(KvDbTextEditor* editor) : editor_(editor) {}
CBackground::CBackground(const CBackground&) = default;
CBackground& CBackground::operator=(const CBackground&) = default;
CBackground::~CBackground() = default;

void CBackground::tranPoint(OdGePoint3d& point) const {
  if (const OdDbMText* text = editor_ ? editor_->text() : nullptr) point.transformBy(rotationOf(*text));
}

void CBackground::fillRect(OdGiGeometry& geometry, double x, double y, double z, double width, double height) const {
  OdGePoint3d corners[] = {{x, y, z}, {x + width, y, z}, {x + width, y - height, z}, {x, y - height, z}};
  for (OdGePoint3d& corner : corners) tranPoint(corner);
  geometry.polygon(corners);
}

void CBackground::drawFrame(OdGiViewportDraw* draw, double x, double y, double z, double width, double height) const {
  OdGePoint3d corners[] = {{x, y, z}, {x, y - height, z}, {x + width, y - height, z}, {x + width, y, z}, {x, y, z}};
  for (OdGePoint3d& corner : corners) tranPoint(corner);
  draw->geometry().polyline(corners);
}

void CBackground::subViewportDraw(OdGiViewportDraw* draw) const {
  const std::vector<KvDbTextEditor::Row> rows =
      editor_ ? editor_->rows(draw->viewport()) : std::vector<KvDbTextEditor::Row>();
  if (rows.empty()) return;
  OdGiSubEntityTraits& traits = draw->subEntityTraits();
  const auto forEachRectangle = [&](bool isWhole, const auto& work) {
    if (isWhole) return work(rows[0].box);
    for (const KvDbTextEditor::Row& row : rows) work(row.line);
  };
  const bool hasOneRow = rows.size() == 1, isUnlimited = editor_->text() && std::abs(editor_->text()->width()) < 1e-10;

  const uint32_t ground = spaceOnScreen().options.background;
  traits.setFillType(kOdGiFillAlways);
  traits.setTrueColor({uint8_t(ground >> 16), uint8_t(ground >> 8), uint8_t(ground)});
  forEachRectangle(hasOneRow, [&](const KvDbTextEditor::Rectangle& r) {
    fillRect(draw->geometry(), r.corner.x, r.corner.y, r.corner.z, r.width, r.height);
  });

  traits.setFillType(kOdGiFillNever);
  traits.setTrueColor({150, 125, 103});
  forEachRectangle(hasOneRow || isUnlimited, [&](const KvDbTextEditor::Rectangle& r) {
    drawFrame(draw, r.corner.x, r.corner.y, r.corner.z, r.width, r.height);
  });

  traits.setFillType(kOdGiFillAlways);
  traits.setTrueColor({16, 62, 116});
  const double z = rows[0].box.corner.z;
  for (size_t i = 0; i + 4 <= highlightRects.size(); i += 4)
    fillRect(draw->geometry(), highlightRects[i], highlightRects[i + 1], z, highlightRects[i + 2],
             highlightRects[i + 3]);
}
