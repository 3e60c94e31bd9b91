#include "entities/ray.h"

#include "app/command.h"
#include "app/command_services.h"
#include "editor/coordinates.h"
#include "editor/input.h"
#include "editor/jig.h"
#include "windows/resources.h"

namespace {

constexpr Text askStart{20020, L"指定起点: "};
constexpr Text askThrough{20018, L"\n指定通过点: "};
constexpr Text invalidPoint{20021, L"\n点无效"};
constexpr Text invalid{20022, L"*无效*"};

class CKvRayJig final : public KvEdJig {
 public:
  explicit CKvRayJig(const OdGePoint3d& start) : start_(start), through_(start), last_(start) {
    ray_.setDatabaseDefaults();
    ray_.setBasePoint(start);
    setUserInputControls(kFollowOrtho | kAcceptEnter | kNoZeroAccepted | kNoNegativeAccepted | kAccept3dPoints);
  }
  bool hasDirection() const { return through_.distanceTo(start_) >= 1e-11; }
  std::unique_ptr<OdDbRay> ray() const { return std::make_unique<OdDbRay>(ray_); }

 private:
  int sampler() override {
    const int status = acquirePoint(through_, start_);
    if (status != kNormal) return status;
    if (through_ == last_) return kNoChange;
    last_ = through_;
    return kNormal;
  }
  bool update() override {
    if (hasDirection()) ray_.setUnitDir(through_ - start_);
    return true;
  }
  OdDbEntity* entity() const override { return &ray_; }

  OdGePoint3d start_, through_, last_;
  mutable OdDbRay ray_;
};

class CKvRayCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"RayCmd"; }
  int execute() override;
};

HostStatus askStartPoint(OdGePoint3d& start) {
  for (;;) {
    const HostStatus status = kvedGetPoint(nullptr, askStart, start);
    if (status != RTKWORD) return status;
    kvutPrintf(invalidPoint);
  }
}

int CKvRayCmd::execute() {
  OdGePoint3d start;
  if (askStartPoint(start) != RTNORM) return RTERROR;
  CKvRayJig jig(kvdbUcs2Wcs(start));
  for (;;) {
    jig.setDispPrompt(askThrough);
    const int status = jig.drag();
    if (status == KvEdJig::kNull || status == KvEdJig::kCancel) return RTNORM;
    if (status != KvEdJig::kNormal) continue;
    if (!jig.hasDirection()) {
      kvutPrintf(invalid);
      kvedTerminalLsp();
      kvutPrintf(L"\n");
    } else if (appendEntityToCurrentSpace(jig.ray()).isNull()) {
      return RTERROR;
    }
  }
}

ANNOUNCE_COMMAND(CKvRayCmd);

}  // namespace
