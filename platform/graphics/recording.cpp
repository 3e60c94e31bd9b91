#include "graphics/recording.h"

#include "graphics/vectorizer.h"

struct Recording::Part {
  OdGiSubEntityTraits traits;
  OdGiArea area;  // a line if it has one loop and no fill
  bool isLine = false;
  std::shared_ptr<const Pixels> image;  // drawn over the parallelogram of the first loop: corner, right end, top
};

class Recording::Recorder final : public OdGiBaseVectorizer {
 public:
  Recorder(const OdGsView& view, const OdGiContext* context, std::vector<Part>& parts)
      : OdGiBaseVectorizer(view, context), parts_(parts) {}

 protected:
  void lineOut(Points points, bool takesLineType) override {
    Part& part = add();
    part.isLine = true;
    if (!takesLineType) part.traits.setLineType({});
    part.area.loops.emplace_back(points.begin(), points.end());
  }
  void fillOut(std::span<const OdGePoint3dArray> loops, const Fill& fill) override {
    Part& part = add();
    part.area.loops.assign(loops.begin(), loops.end());
    part.area.isNonZero = fill.isNonZero;
    part.area.inBackgroundColor = fill.inBackgroundColor;
    if (fill.gradient) part.area.gradient = *fill.gradient;
  }
  void imageOut(const OdGePoint3d& origin, const OdGeVector3d& u, const OdGeVector3d& v,
                const std::shared_ptr<const Pixels>& pixels) override {
    Part& part = add();
    part.image = pixels;
    part.area.loops.push_back({origin, origin + u, origin + v});
  }

 private:
  // Adds a part with resolved properties, because layers and block references may be gone later.
  Part& add() {
    const Look how = look();
    Part& part = parts_.emplace_back();
    part.traits = traits();
    part.traits.setTrueColor(how.color);
    part.traits.setLineWeight(how.lineWeight);
    part.traits.setLineType(how.lineType);
    part.traits.setThickness(0);
    part.traits.setTransparency(OdCmTransparency(uint32_t(OdCmTransparency::kByAlpha) << 24 | how.alpha));
    return part;
  }
  std::vector<Part>& parts_;
};

Recording::Recording(const OdGiDrawable& drawable, const OdGsView& view, const OdGiContext* context) {
  Recorder(view, context, parts_).draw(&drawable);
}
Recording::~Recording() = default;
bool Recording::isEmpty() const { return parts_.empty(); }
void Recording::dim() {
  for (Part& part : parts_) part.traits.setTrueColor({64, 64, 64});
}

bool Recording::subWorldDraw(OdGiWorldDraw* draw) const {
  for (const Part& part : parts_) {
    draw->subEntityTraits() = part.traits;
    const auto& loops = part.area.loops;
    if (part.isLine) {
      draw->geometry().polyline(loops[0]);
    } else if (part.image) {
      draw->geometry().image(loops[0][0], loops[0][1] - loops[0][0], loops[0][2] - loops[0][0], part.image);
    } else {
      draw->geometry().area(part.area);
    }
  }
  return true;
}
