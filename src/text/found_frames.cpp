#include "text/found_frames.h"

#include "annotation/dimension.h"
#include "annotation/multileader.h"
#include "blocks/attribute.h"
#include "drag/drawn_preview.h"
#include "editor/document.h"
#include "editor/views.h"
#include "entities/plane_image.h"
#include "graphics/text_layout.h"
#include "graphics/text_shape.h"
#include "graphics/text_style.h"
#include "graphics/transient_graphics.h"
#include "graphics/view.h"
#include "tables/table.h"

namespace {

constexpr OdCmEntityColor amber(255, 170, 0);

struct Frames {
  std::vector<OdGePoint3dArray> outlines;

  // Adds a frame around letters that start at `start` on the baseline.
  void add(const OdGeMatrix3d& toWorld, OdGePoint2d start, double width, double height) {
    const double low = start.y - 0.35 * height, high = start.y + 1.25 * height;
    OdGePoint3dArray outline;
    for (const OdGePoint2d& corner : {OdGePoint2d(start.x, low),
                                      {start.x + width, low},
                                      {start.x + width, high},
                                      {start.x, high},
                                      {start.x, low}}) {
      outline.append(toWorld * OdGePoint3d(corner));
    }
    outlines.push_back(std::move(outline));
  }
};

// Frames a part of single-line text.
void frameLine(Frames& frames, const OdDbText& text, const OdGeMatrix3d& toWorld, const OdString& before,
               const OdString& found) {
  const OdGiTextStyle style = text.drawnStyle();
  if (style.isVertical) return;
  const OdGeVector3d x = ecsDirection(text.rotation(), text.normal()), y = text.normal().crossProduct(x);
  const double start = measureText(style, before).end.x, end = measureText(style, before + found).end.x;
  frames.add(toWorld * OdGeMatrix3d::coordSystem(text.position(), x, y, text.normal()), {start, 0}, end - start,
             text.height());
}

// Frames a part of multiline text, line by line.
void frameLines(Frames& frames, const OdDbMText& text, const OdGeMatrix3d& toWorld, size_t begin, size_t end) {
  OdGeMatrix3d placed;
  const TextLayout layout = text.layoutWhileEdited(text.contents(), placed);
  struct Part {
    size_t line;
    double from, to, height;
  };
  std::vector<Part> parts;
  for (const TextLayout::Piece& piece : layout.pieces) {
    const size_t last = piece.begin + std::max<size_t>(piece.text.size(), 1);
    if (last <= begin || piece.begin >= end) continue;
    const auto widthUntil = [&](size_t place) {
      if (place >= last) return piece.width;
      return place <= piece.begin ? 0 : measureText(*piece.style, piece.text.substr(0, place - piece.begin)).end.x;
    };
    const double from = piece.position.x + widthUntil(begin), to = piece.position.x + widthUntil(end);
    if (parts.empty() || parts.back().line != piece.line) parts.push_back({piece.line, from, to, 0});
    parts.back().to = std::max(parts.back().to, to);
    parts.back().height = std::max(parts.back().height, piece.style->textSize);
  }
  for (const Part& part : parts) {
    const OdGePoint2d start(part.from, layout.lines[part.line].start.y);
    frames.add(toWorld * placed, start, part.to - part.from, part.height);
  }
}

bool isIn(const OdGePoint3dArray& corners, const OdGePoint3d& point) {
  const OdGeVector3d across = corners[1] - corners[0], down = corners[2] - corners[0], offset = point - corners[0];
  const auto isWithin = [&](const OdGeVector3d& side) {
    const double part = offset.dotProduct(side) / side.lengthSqrd();
    return part > -1e-6 && part < 1 + 1e-6;
  };
  return isWithin(across) && isWithin(down);
}

// For dimensions and tables: the multiline text that shows the match, and the position of the match in it.
std::unique_ptr<OdDbMText> shownPart(const OdDbEntity& entity, const FoundText& found, size_t& begin, size_t& end) {
  const auto* dimension = castTo<OdDbDimension>(&entity);
  const auto* table = castTo<OdDbTable>(&entity);
  if (!dimension && !table) return nullptr;
  const OdString contents = found.text.contents();
  OdString shown = contents;
  OdGePoint3dArray cell;
  if (dimension) {  // the measured value is longer than its placeholder
    const auto shownAs = [&](size_t length) {
      OdString text;
      if (length) dimension->formatMeasurement(text, dimension->measurement(), contents.substr(0, length));
      return text;
    };
    shown = shownAs(contents.size());
    begin = shownAs(begin).size();
    end = shownAs(end).size();
  } else {
    const int columns = table->numColumns();
    if (table->getCellExtents(int(found.index) / columns, int(found.index) % columns, cell) != eOk) return nullptr;
  }
  OdDbEntityArray parts;
  if (entity.explode(parts) != eOk) return nullptr;
  for (auto& part : parts) {
    auto* text = castTo<OdDbMText>(part.get());
    const size_t at = text ? text->contents().find(shown) : shown.npos;
    if (at == shown.npos || (table && (at || !isIn(cell, text->location())))) continue;
    begin += at;
    end += at;
    part.release();
    return std::unique_ptr<OdDbMText>(text);
  }
  return nullptr;
}

Frames framesOf(const FindResult& result) {
  Frames frames;
  const FoundText& found = *result.in;
  auto entity = open<OdDbEntity>(found.object);
  const auto* definition = entity ? castTo<OdDbAttributeDefinition>(entity.get()) : nullptr;
  // Outside blocks, attribute definitions show only their tag.
  if (!entity || found.kind != FoundText::kText || (definition && !found.owner)) return frames;
  const OdString contents = found.text.contents();
  auto [begin, end] = found.text.placeOf(result.match);
  const auto* attribute = castTo<OdDbAttribute>(entity.get());
  const auto lines = attribute    ? attribute->getMTextAttribute()
                     : definition ? definition->getMTextAttributeDefinition()
                                  : nullptr;
  const auto* leader = castTo<OdDbMLeader>(entity.get());
  if (leader && leader->look().content == MLeaderLook::kBlock) {
    const OdDbMLeader::Frame frame = leader->contentFrame();
    OdGePoint3d origin;
    OdGeVector3d x, y;
    leader->plane().getCoordSystem(origin, x, y);
    const OdGePoint3d top = found.toWorld * frame.topLeft;
    const OdGeVector3d across = found.toWorld * (x.normal() * frame.width),
                       down = found.toWorld * (y.normal() * -frame.height);
    frames.outlines.push_back({top, top + across, top + across + down, top + down, top});
    return frames;
  }
  const auto part = shownPart(*entity, found, begin, end);
  const OdDbMText* paragraph = lines    ? lines.get()
                               : part   ? part.get()
                               : leader ? &leader->text()
                                        : castTo<OdDbMText>(entity.get());
  if (paragraph) {
    frameLines(frames, *paragraph, found.toWorld, begin, end);
  } else if (const auto* text = castTo<OdDbText>(entity.get())) {
    const auto typed = [&](size_t from, size_t to) {
      const OdString part = contents.substr(from, to - from);
      return attribute || definition ? plainText(part) : part;
    };
    frameLine(frames, *text, found.toWorld, typed(0, begin), typed(begin, end));
  }
  return frames;
}

TransientGraphics& transients() { return kvDocManagerPtr()->curDocument()->transients(); }

}  // namespace

void FoundFrames::show(const FindResult& result) {
  clear();
  const Frames frames = framesOf(result);
  if (frames.outlines.empty()) return;
  for (const OdGePoint3dArray& outline : frames.outlines)
    for (const OdGePoint3d& corner : outline) place_.addPoint(corner);
  shown_ = std::make_unique<DrawnPreview>([frames](OdGiGeometry& geometry) {
    for (const OdGePoint3dArray& outline : frames.outlines) geometry.polyline(outline);
  });
  shown_->setColor(amber);
  transients().add(shown_.get(), TransientGraphics::kAsIs, currentGsView());
}

void FoundFrames::clear() {
  if (shown_) transients().remove(shown_.get());
  shown_.reset();
  place_ = {};
}
