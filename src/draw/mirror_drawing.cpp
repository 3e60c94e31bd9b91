#include "draw/mirror_drawing.h"

#include <map>

#include "app/module_part.h"
#include "app/remembered.h"
#include "database/database.h"
#include "database/reactors.h"
#include "editor/command_stack.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "editor/views.h"
#include "entities/curve.h"
#include "graphics/transient_graphics.h"
#include "graphics/view.h"

namespace {

constexpr Remembered<int> commands{L"g_MirrorType", kMirrorLine | kMirrorCircle | kMirrorPolyline};
constexpr Remembered axis{L"g_MirrorAxis", MirrorAxis::kUcsX};
const Remembered<OdGePoint3d> axisPoint{L"g_MirrorPt", OdGePoint3d()}, axisNormal{L"g_MirrorVec", OdGePoint3d()};

int bitOf(const OdString& command) {
  static const std::map<OdString, int, LessNoCase> bits = {
      {L"LINE", kMirrorLine},         {L"CIRCLE", kMirrorCircle},
      {L"RECTANG", kMirrorRectangle}, {L"RECTANGLE", kMirrorRectangle},
      {L"POLYGON", kMirrorPolygon},   {L"RAY", kMirrorRay},
      {L"PLINE", kMirrorPolyline},    {L"3DPOLY", kMirrorPolyline},
      {L"ELLIPSE", kMirrorEllipse},   {L"ARC", kMirrorArc},
      {L"XLINE", kMirrorXline},       {L"SPLINE", kMirrorSpline}};
  const auto found = bits.find(command);
  return found == bits.end() ? 0 : found->second;
}

// Symmetric drawing for one drawing database.
class MirrDrawMgr final : public OdDbDatabaseReactor {
 public:
  explicit MirrDrawMgr(OdDbDatabase& drawing) : drawing_(drawing) { drawing_.addReactor(this); }
  ~MirrDrawMgr() override { drawing_.removeReactor(this); }

  void begin() { isActive_ = true; }
  void end();

 private:
  void objectAppended(const OdDbDatabase*, const OdDbObject* object) override { reflect(*object, true); }
  void objectReAppended(const OdDbDatabase*, const OdDbObject* object) override { reflect(*object, true); }
  void objectModified(const OdDbDatabase*, const OdDbObject* object) override { reflect(*object, false); }
  void objectUnAppended(const OdDbDatabase*, const OdDbObject* object) override { forget(object->objectId()); }
  void objectErased(const OdDbDatabase*, const OdDbObject* object, bool isErased) override {
    if (isErased)
      forget(object->objectId());
    else
      reflect(*object, true);
  }
  void reflect(const OdDbObject& object, bool isNew);
  void forget(OdDbObjectId id);

  OdDbDatabase& drawing_;
  bool isActive_ = false;
  std::map<OdDbObjectId, std::unique_ptr<OdDbEntity>> images_;  // mirror images of what the running command has drawn
};

TransientGraphics& transients() { return kvDocManagerPtr()->curDocument()->transients(); }

void MirrDrawMgr::reflect(const OdDbObject& object, bool isNew) {
  const auto* curve = dynamic_cast<const OdDbCurve*>(&object);
  const OdDbObjectId id = object.objectId();
  if (!isActive_ || !curve || (!isNew && !images_.count(id))) return;
  forget(id);
  auto image = cloneOf(static_cast<const OdDbEntity&>(*curve));
  image->transformBy(OdGeMatrix3d::mirroring(mirrorPlane()));
  transients().add(image.get(), TransientGraphics::kAsIs, currentGsView());
  images_[id] = std::move(image);
}

void MirrDrawMgr::forget(OdDbObjectId id) {
  const auto image = images_.find(id);
  if (image == images_.end()) return;
  transients().remove(image->second.get());
  images_.erase(image);
}

void MirrDrawMgr::end() {
  isActive_ = false;
  for (auto& [id, image] : std::exchange(images_, {})) {
    transients().remove(image.get());
    lmutads::postToDb(std::move(image));
  }
}

class MirrorDrawing final : public ModulePart, OdEditorReactor, KvApDocManagerReactor {
 public:
  MirrorDrawing() {
    odedEditor()->addReactor(this);
    kvDocManagerPtr()->addReactor(this);
    running_ = this;
  }
  ~MirrorDrawing() override {
    running_ = nullptr;
    kvDocManagerPtr()->removeReactor(this);
    odedEditor()->removeReactor(this);
  }

  static MirrorDrawing* running() { return running_; }
  bool isOn() const { return mirror() != nullptr; }
  void turn(bool on) {
    if (!on) mirrors_.erase(curDatabase());
    if (on && !isOn()) mirrors_[curDatabase()] = std::make_unique<MirrDrawMgr>(*curDatabase());
  }

 private:
  MirrDrawMgr* mirror() const {
    const auto found = mirrors_.find(curDatabase());
    return found == mirrors_.end() ? nullptr : found->second.get();
  }
  MirrDrawMgr* mirrorFor(const OdString& command) const { return bitOf(command) & commands.get() ? mirror() : nullptr; }

  void commandWillStart(const OdString& name) override {
    if (auto* mirror = mirrorFor(name)) mirror->begin();
  }
  void commandEnded(const OdString& name) override {
    if (auto* mirror = mirrorFor(name)) mirror->end();
  }
  void commandCancelled(const OdString& name) override { commandEnded(name); }
  void commandFailed(const OdString& name) override { commandEnded(name); }
  void documentToBeDestroyed(KvApDocument* document) override { mirrors_.erase(document->database()); }

  inline static MirrorDrawing* running_ = nullptr;
  std::map<const OdDbDatabase*, std::unique_ptr<MirrDrawMgr>> mirrors_;
};

REGISTER_PART(MirrorDrawing);

struct CKvMirDrawSerivceImpl final : CLmMirrDrawSerivce {};
REGISTER_CLASS(CKvMirDrawSerivceImpl, CLmUnknown);

}  // namespace

bool isMirrorDrawing() { return MirrorDrawing::running() && MirrorDrawing::running()->isOn(); }

void setMirrorDrawing(bool on) {
  if (MirrorDrawing::running()) MirrorDrawing::running()->turn(on);
}

int mirroredCommands() { return commands.get(); }
void setMirroredCommands(int chosen) { commands.set(chosen); }

MirrorAxis mirrorAxis() { return axis.get(); }
void setMirrorAxis(MirrorAxis chosen) { axis.set(chosen); }

OdGePlane mirrorPlane() {
  const OdGeVector3d normal = axisNormal.get().asVector();
  if (mirrorAxis() == MirrorAxis::kPicked && !normal.isZeroLength()) return {axisPoint.get(), normal};
  return {kvdbUcs2Wcs(OdGePoint3d()), mirrorAxis() == MirrorAxis::kUcsY ? ucsXDir() : ucsYDir()};
}

void setMirrorPlane(const OdGePlane& plane) {
  axisPoint.set(plane.pointOnPlane());
  axisNormal.set(OdGePoint3d() + plane.normal());
  setMirrorAxis(MirrorAxis::kPicked);
}
