#include "exchange/metafile_block.h"

#include "app/announce.h"
#include "app/command_services.h"
#include "blocks/block_reference.h"
#include "core/path.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/styles/text_style.h"
#include "editor/document.h"
#include "editor/output.h"
#include "entities/polyline2d.h"
#include "entities/text.h"
#include "graphics/metafile.h"
#include "windows/resources.h"

namespace {

constexpr Text nothingToConvert{20570, L"\n没有可转换的对象。"};

template <class Table>
OdString freeName(const Table& table, const OdString& base) {
  for (int i = 0;; ++i) {
    OdDbObjectId id;
    const OdString name = base + formatText(L"%d", i);
    if (table->getAt(name, id) != eOk) return name;
  }
}

class MetafileConverter {
 public:
  void convert(const Metafile& file);
  OdDbObjectId makeBlock();  // null: there is nothing in it

 private:
  OdGePoint3d place(CPoint point) const;
  void take(const MetafileRecord& record);
  void addLine(const std::vector<CPoint>& points, bool closed);
  void add(std::unique_ptr<OdDb2dPolyline> line);
  void addText(const MetafileRecord& record);
  OdDbObjectId styleOf(const MetafileFont& font) const;
  void addSystemStyle();

  MetafileState state_;
  double scale_ = 1;
  std::array<float, 6> transform_{1, 0, 0, 1, 0, 0};
  OdGePoint3d current_;
  OdDbEntityArray made_;
  bool hasSystemStyle_ = false;
};

OdCmColor colorOf(COLORREF color) {
  OdCmColor made;
  color &= 0xFFFFFF;
  color ? made.setRGB(uint8_t(color), uint8_t(color >> 8), uint8_t(color >> 16)) : void(made.setColorIndex(7));
  return made;
}

void MetafileConverter::convert(const Metafile& file) {
  for (const MetafileRecord& record : file.records()) {
    take(record);
    state_.play(record);
  }
}

OdGePoint3d MetafileConverter::place(CPoint point) const {
  const auto& m = transform_;
  return {(point.x * m[0] + point.y * m[2] + m[4]) * scale_, -(point.x * m[1] + point.y * m[3] + m[5]) * scale_, 0};
}

void MetafileConverter::take(const MetafileRecord& record) {
  switch (record.type) {
    case EMR_POLYBEZIER:
    case EMR_POLYGON:
    case EMR_POLYLINE:
    case EMR_POLYBEZIER16:
    case EMR_POLYGON16:
    case EMR_POLYLINE16:
    case EMR_POLYPOLYLINE:
    case EMR_POLYPOLYGON:
    case EMR_POLYPOLYLINE16:
    case EMR_POLYPOLYGON16:
      for (const auto& figure : record.figures()) addLine(figure, record.isClosed());
      break;
    case EMR_LINETO: {
      const OdGePoint3d from = std::exchange(current_, place(record.point()));
      add(std::make_unique<OdDb2dPolyline>(OdDb::k2dSimplePoly, OdGePoint3dArray{from, current_}));
      break;
    }
    case EMR_MOVETOEX:
      current_ = place(record.point());
      break;
    case EMR_SETWINDOWEXTEX: {
      OdGePoint2d screen(800, 600);
      lmutads::getVar(L"SCREENSIZE", screen);
      const CPoint extent = record.point();
      if (!extent.x || !extent.y || screen.y < 1) break;
      const double view = realVariable(L"VIEWSIZE", 1) / (2 * screen.y);
      scale_ = std::min(screen.x / std::abs(extent.x), screen.y / std::abs(extent.y)) * view;
      break;
    }
    case EMR_MODIFYWORLDTRANSFORM:
      transform_ = record.transform();
      break;
    case EMR_EXTTEXTOUTA:
    case EMR_EXTTEXTOUTW:
      addText(record);
      break;
  }
}

void MetafileConverter::addLine(const std::vector<CPoint>& points, bool closed) {
  OdGePoint3dArray placed;
  for (CPoint point : points) placed.append(place(point));
  if (placed.size() < 2) return;
  add(std::make_unique<OdDb2dPolyline>(OdDb::k2dSimplePoly, placed, 0, closed && placed.size() > 2));
}

// What no pen draws has the colour of its area.
void MetafileConverter::add(std::unique_ptr<OdDb2dPolyline> line) {
  if (!state_.pen.isNull()) {
    line->setColor(colorOf(state_.pen.color));
  } else if (!state_.brush.isNull()) {
    line->setColor(colorOf(state_.brush.color));
  }
  made_.append(std::move(line));
}

void MetafileConverter::addText(const MetafileRecord& record) {
  const OdString content = record.text();
  if (content.empty()) return;
  if (!std::exchange(hasSystemStyle_, true)) addSystemStyle();
  auto text = std::make_unique<OdDbText>();
  text->setColor(colorOf(state_.textColor));
  if (const OdDbObjectId style = styleOf(state_.font)) text->setTextStyle(style);
  constexpr double pointsPerPixel = 72.0 / 96;
  text->setHeight(std::max(std::round(std::abs(state_.font.height) * pointsPerPixel) * scale_, 1e-6));
  text->setRotation(state_.font.orientation * OdaPI / 1800);
  text->setPosition(place(record.point()));
  text->setTextString(content);
  made_.append(std::move(text));
}

// For texts that users add to the block later.
void MetafileConverter::addSystemStyle() {
  const auto table = open<OdDbTextStyleTable>(curDatabase()->getTextStyleTableId(), OdDb::kForWrite);
  auto style = std::make_unique<OdDbTextStyleTableRecord>();
  style->setName(freeName(table, L"WMF-System"));
  table->add(std::move(style));
}

OdDbObjectId MetafileConverter::styleOf(const MetafileFont& font) const {
  const auto table = open<OdDbTextStyleTable>(curDatabase()->getTextStyleTableId(), OdDb::kForWrite);
  const OdString base = L"WMF-" + font.face;
  const bool bold = font.weight >= 700;
  for (int i = 0;; ++i) {
    const OdString name = base + formatText(L"%d", i);
    OdDbObjectId id;
    if (table->getAt(name, id) != eOk) {
      auto style = std::make_unique<OdDbTextStyleTableRecord>();
      style->setName(name);
      style->setFont(font.face, bold, font.italic, font.charset, font.pitchAndFamily);
      return table->add(std::move(style))->objectId();
    }
    OdString face;
    bool isBold = false, isItalic = false;
    int charset = 0, pitch = 0;
    open<OdDbTextStyleTableRecord>(id)->font(face, isBold, isItalic, charset, pitch);
    if (equalNoCase(face, font.face) && isBold == bold && isItalic == font.italic) return id;
  }
}

OdDbObjectId MetafileConverter::makeBlock() {
  if (made_.isEmpty()) return {};
  const auto table = curDatabase()->getBlockTable(OdDb::kForWrite);
  auto record = std::make_unique<OdDbBlockTableRecord>();
  record->setName(freeName(table, L"WMF"));
  const auto block = table->add(std::move(record));
  if (!block) return {};
  for (auto& entity : made_) {
    entity->setLineWeight(OdDb::LineWeight(0));
    block->appendOdDbEntity(std::move(entity));
  }
  return block->objectId();
}

struct CWmfHandler final : CLmWmfHandler {
  OdDbObjectId insertMetafile(const OdString& path, const OdGePoint3d& position) override {
    const OdDbObjectId block = fileExists(path) ? makeMetafileBlock(path) : OdDbObjectId();
    if (!block) return {};
    auto reference = std::make_unique<OdDbBlockReference>();
    reference->setBlockTableRecord(block);
    reference->setPosition(position);
    return appendEntityToCurrentSpace(std::move(reference));
  }
};
ANNOUNCE_CLASS(CWmfHandler, CLmUnknown);

}  // namespace

OdDbObjectId makeMetafileBlock(const OdString& path) {
  std::string bytes;
  if (!readFile(path, bytes)) return {};
  auto file = Metafile::readEnhanced(bytes);
  if (!file) file = Metafile::readPlaceable(bytes);
  if (!file) file = Metafile::readClipboard(bytes);
  MetafileConverter converter;
  if (file) converter.convert(*file);
  const OdDbObjectId block = converter.makeBlock();
  if (!block) kvutPrintf(nothingToConvert);
  return block;
}
