#include "exchange/dxb.h"

#include <cstring>

#include "core/memory_budget.h"
#include "core/user_break.h"
#include "core/variables.h"
#include "database/entity_lists.h"
#include "database/symbol_names.h"
#include "editor/coordinates.h"

namespace {

class DxbReader {
 public:
  explicit DxbReader(std::string bytes) : bytes_(std::move(bytes)) {}
  bool read();  // false if it isn't a DXB file
  DxbContent content;

 private:
  enum Record : uint8_t {
    kEnd = 0,
    kLine = 1,
    kPoint = 2,
    kCircle = 3,
    kArc = 8,
    kTrace = 9,
    kSolid = 11,
    kSequenceEnd = 17,
    kPolyline = 19,
    kVertex = 20,
    kFace = 22,
    kScale = 128,
    kLayer = 129,
    kLineOn = 130,
    kTraceOn = 131,
    kBase = 132,
    kBulge = 133,
    kWidth = 134,
    kNumberMode = 135,
    kColor = 136,
    kLineOn3d = 137
  };
  struct TooShort {};

  template <class T>
  T raw() {
    if (bytes_.size() - at_ < sizeof(T)) throw TooShort();
    T value;
    std::memcpy(&value, &bytes_[at_], sizeof value);
    at_ += sizeof value;
    return value;
  }
  double word() { return isFloating_ ? raw<double>() : raw<int16_t>(); }
  double wide(double unit) { return isFloating_ ? raw<double>() : raw<int32_t>() * unit; }
  double size() { return scale_ * word(); }
  OdGePoint3d point() {  // in UCS coordinates
    const double x = size(), y = size();
    return {x + base_.x, y + base_.y, 0};
  }
  OdGePoint3d flat() { return kvdbUcs2Ecs(point(), up_); }
  OdGePoint3d world() { return kvdbUcs2Wcs(point()); }

  void readRecord(uint8_t code);
  void readLayer();
  void make(const wchar_t* type, OdResBufList groups);
  void add(const OdResBufList& groups);
  void corners(const wchar_t* type, const OdGePoint3d (&points)[4]);
  void addVertex();
  void finishPolyline();

  const std::string bytes_;
  size_t at_ = 19;
  const OdGeVector3d up_ = ucsNormalVector();
  bool isFloating_ = false;
  double scale_ = 1, integerScale_ = 1;
  OdGePoint2d base_;
  OdString layer_;               // empty: the current layer
  OdGePoint3d last_, lastLeft_;  // start of the next line or trace

  OdResBufList vertices_;
  int flags_ = 0, count_ = -1;  // count_: -1 if no polyline is open
  double startWidth_ = 0, endWidth_ = 0, bulge_ = 0, constantWidth_ = 0;
};

bool DxbReader::read() {
  constexpr std::string_view signature("AutoCAD DXB 1.0\r\n\x1A\0", 19);
  if (bytes_.size() < 20 || !std::string_view(bytes_).starts_with(signature)) return false;
  MemoryBudget wanted(1);  // undo and display need as much memory again
  try {
    for (uint8_t code; !isEscTyped() && (code = raw<uint8_t>()); wanted.addElapsed()) readRecord(code);
  } catch (const TooShort&) {  // keep the objects before the damage
    content.isCutOff = true;
  }
  return true;
}

void DxbReader::make(const wchar_t* type, OdResBufList groups) {
  groups.insert(groups.begin(), OdResBuf(0, OdString(type)));
  if (!layer_.empty()) groups.insert(groups.begin() + 1, OdResBuf(8, layer_));
  groups.push_back({210, up_.asPoint()});
  add(groups);
}

void DxbReader::add(const OdResBufList& groups) {
  OdDbObjectId id;
  if (kvdbEntMake(groups, &id) == RTNORM) content.objects.append(id);
}

void DxbReader::corners(const wchar_t* type, const OdGePoint3d (&points)[4]) {
  make(type, {{10, points[0]}, {11, points[1]}, {12, points[2]}, {13, points[3]}});
}

void DxbReader::readRecord(uint8_t code) {
  switch (code) {
    case kLine: {
      const OdGePoint3d start = world();
      last_ = world();
      return make(L"LINE", {{10, start}, {11, last_}});
    }
    case kLineOn: {
      const OdGePoint3d start = std::exchange(last_, world());
      return make(L"LINE", {{10, start}, {11, last_}});
    }
    case kPoint:
      return make(L"POINT", {{10, world()}});
    case kCircle: {
      const OdGePoint3d center = flat();
      return make(L"CIRCLE", {{10, center}, {40, size()}});
    }
    case kArc: {
      const OdGePoint3d center = flat();
      const double radius = size(), degree = OdaPI / 180, start = wide(1e-6), end = wide(1e-6);
      return make(L"ARC", {{10, center}, {40, radius}, {50, start * degree}, {51, end * degree}});
    }
    case kTrace:
    case kSolid: {
      const OdGePoint3d a = flat(), b = flat(), c = flat(), d = flat();
      if (code == kTrace) {
        last_ = c;
        lastLeft_ = d;
      }
      return corners(code == kTrace ? L"TRACE" : L"SOLID", {a, b, c, d});
    }
    case kTraceOn: {
      const OdGePoint3d a = last_, b = lastLeft_;
      last_ = flat();
      lastLeft_ = flat();
      return corners(L"TRACE", {a, b, last_, lastLeft_});
    }
    case kFace: {
      OdResBufList groups{{0, OdString(L"3DFACE")}};
      if (!layer_.empty()) groups.push_back({8, layer_});
      for (int i = 0; i < 4; ++i) {
        OdGePoint3d corner = point();
        corner.z = size();
        groups.push_back({10 + i, kvdbUcs2Wcs(corner)});
      }
      return add(groups);
    }
    case kPolyline:
      flags_ = raw<uint16_t>();
      vertices_.clear();
      count_ = 0;
      startWidth_ = endWidth_ = bulge_ = constantWidth_ = 0;
      return;
    case kVertex: {
      const OdGePoint3d vertex = flat();
      if (count_ < 0) return;
      if (count_++) addVertex();
      last_ = vertex;
      return;
    }
    case kSequenceEnd:
      return finishPolyline();
    case kBulge:
      bulge_ = wide(1.0 / 65536);
      return;
    case kWidth:
      startWidth_ = size();
      endWidth_ = size();
      if (count_ == 0) constantWidth_ = startWidth_;
      return;
    case kScale:
      scale_ = integerScale_ = raw<double>();
      return;
    case kBase: {
      const double x = size(), y = size();
      base_ = {x, y};
      return;
    }
    case kNumberMode:
      isFloating_ = raw<uint16_t>();
      scale_ = isFloating_ ? 1 : integerScale_;
      return;
    case kColor: {
      const int color = raw<uint16_t>();
      const OdString name = color == 0 ? L"BYBLOCK" : color == 256 ? L"BYLAYER" : formatText(L"%d", color);
      if (color <= 256) lmutads::setVar(L"CECOLOR", name);
      return;
    }
    case kLayer:
      return readLayer();
    case kLineOn3d:
      for (int i = 0; i < 3; ++i) word();
      ++content.leftOut;
      return;
    default:
      throw TooShort();  // unknown record type, so its length is unknown, too
  }
}

void DxbReader::readLayer() {
  const size_t end = bytes_.find('\0', at_);
  if (end == std::string::npos) throw TooShort();
  OdString name;
  for (; at_ < end; ++at_) name += wchar_t(uint8_t(bytes_[at_]));
  ++at_;
  name = validSymbolName(name);
  if (!kvdbTblObjName(L"LAYER", name)) {
    kvdbEntMake({{0, OdString(L"LAYER")}, {2, name}, {70, 0}, {62, 7}, {6, OdString(L"CONTINUOUS")}});
  }
  layer_ = name;
}

// Adds the previous vertex when the next one is read, since its widths and bulge follow it in the file.
void DxbReader::addVertex() {
  vertices_.insert(vertices_.end(), {{10, last_}, {40, startWidth_}, {41, endWidth_}, {42, std::exchange(bulge_, 0)}});
}

void DxbReader::finishPolyline() {
  if (count_ > 0) {
    addVertex();
    OdResBufList groups{{90, count_}, {70, flags_}};
    if (constantWidth_) groups.push_back({43, constantWidth_});
    groups.insert(groups.end(), vertices_.begin(), vertices_.end());
    make(L"LWPOLYLINE", groups);
  }
  count_ = -1;
}

}  // namespace

bool readDxb(std::string bytes, DxbContent& content) {
  const TemporaryVariable color(L"CECOLOR");
  DxbReader reader(std::move(bytes));
  const bool isDxb = reader.read();
  content = reader.content;
  return isDxb;
}
