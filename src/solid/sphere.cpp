// SPHERE, and its halves DISH and DOME.
#include "app/command.h"
#include "prompts/prompts.h"
#include "solid/new_solid.h"
#include "solid/round_base.h"
#include "solids/solid3d.h"

namespace {

constexpr Text sphereTexts[] = {{22889, L"\n指定中心点或 [三点(3P)/两点(2P)/切点、切点、半径(T)]: "},
                                {22890, L"\n指定半径或 [直径(D)]"},
                                {22891, L"\n指定直径"},
                                {22880, L"\n必须为非零正值。"},
                                {22892, L"\n指定直径的第一个端点: "},
                                {22893, L"\n指定直径的第二个端点: "},
                                {22894, L"\n指定第一点: "},
                                {22895, L"\n指定第二点: "},
                                {22896, L"\n指定第三点: "},
                                {22888, L"\n点不能重合。*无效*"},
                                {22887, L"\n点不能共线。*无效*"},
                                {22897, L"\n指定对象的第一个切点: "},
                                {22898, L"\n指定对象的第二个切点: "}};
constexpr Keywords sphereOptions{35029, L"2P 3P Ttr _2P 3P Ttr"};
constexpr Keywords diameterOption{35030, L"Diameter _Diameter"};
constexpr Text askHalfCenter[] = {{49022, L"\n指定圆底中心: "}, {49026, L"\n指定圆顶中心:"}};
constexpr Text askHalfRadius[] = {{49023, L"\n指定圆底半径或[直径(D)]:"}, {49027, L"\n指定圆顶半径或[直径(D)]:"}};
constexpr Text askHalfDiameter[] = {{49025, L"\n指定圆底直径:"}, {49028, L"\n指定圆顶直径:"}};
constexpr Text noSize{49024, L"\n值必须为 非零。"};
constexpr Text outOfRange{49029, L"\n值超出范围。"};

constexpr Remembered<double> lastRadius(L"DefaultRadius");
constexpr double least = 1e-6;

std::unique_ptr<OdDbEntity> sphere(const OdGePoint3d& center, double radius) {
  if (radius <= least) return nullptr;
  return placed(bodies().sphere(radius), center, ucsXDir(), ucsNormalVector());
}

class CKvSphereCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"SphereCmd"; }
  int execute() override;
};

int CKvSphereCmd::execute() {
  RoundBase base;
  const RoundWords words{sphereTexts, sphereOptions, TangentCircleFor::kSphere};
  const auto show = [](const RoundBase& at) { return sphere(at.center, at.radius); };
  if (const HostStatus status = askRoundBase(words, lastRadius.get(), show, base); status != RTNORM) return status;
  const HostStatus status = addBody(sphere(base.center, base.radius));
  if (status == RTNORM && base.isByRadius) lastRadius.set(base.radius);
  return status;
}

class HalfSphereCommand : public RxCommand {
 protected:
  explicit HalfSphereCommand(bool isUpper) : isUpper_(isUpper) {}

 private:
  int execute() override;
  HostStatus askRadius(const OdGePoint3d& center, double& radius) const;
  HostStatus add(const OdGePoint3d& center, double radius) const;

  const bool isUpper_;
};

int HalfSphereCommand::execute() {
  OdGePoint3d center;  // UCS
  double radius = 0;
  kvedInitGet(kNoEnter);
  if (const HostStatus status = kvedGetPoint(nullptr, askHalfCenter[isUpper_], center); status != RTNORM) return status;
  if (const HostStatus status = askRadius(center, radius); status != RTNORM) return status;
  return add(kvdbUcs2Wcs(center), radius);
}

HostStatus HalfSphereCommand::askRadius(const OdGePoint3d& center, double& radius) const {
  for (bool isDiameter = false;;) {
    kvedInitGet(kNoEnter | kNoZero, isDiameter ? OdString() : OdString(diameterOption));
    const HostStatus status = kvedGetDist(&center, (isDiameter ? askHalfDiameter : askHalfRadius)[isUpper_], radius);
    if (status == RTKWORD) {
      isDiameter = true;
      continue;
    }
    if (status != RTNORM) return status;
    if (isDiameter) radius /= 2;
    if (radius >= least) return RTNORM;
    kvutPrintf(noSize);
  }
}

HostStatus HalfSphereCommand::add(const OdGePoint3d& center, double radius) const {
  auto whole = sphere(center, radius);
  auto* half = castTo<OdDb3dSolid>(whole.get());
  const OdGeVector3d kept = isUpper_ ? ucsNormalVector() : -ucsNormalVector();
  std::unique_ptr<OdDb3dSolid> other;
  if (!half || half->getSlice({center, kept}, false, other) != eOk) return kvutPrintf(outOfRange), RTERROR;
  return addBody(std::move(whole));
}

class CKvDishCmd final : public HalfSphereCommand {
 public:
  CKvDishCmd() : HalfSphereCommand(false) {}

 private:
  const wchar_t* internalName() const override { return L"DishCmd"; }
};

class CKvDomeCmd final : public HalfSphereCommand {
 public:
  CKvDomeCmd() : HalfSphereCommand(true) {}

 private:
  const wchar_t* internalName() const override { return L"DomeCmd"; }
};

ANNOUNCE_COMMAND(CKvSphereCmd);
ANNOUNCE_COMMAND(CKvDishCmd);
ANNOUNCE_COMMAND(CKvDomeCmd);

}  // namespace
