// The seven light commands.
#include "core/profile.h"
#include "core/units.h"
#include "core/variables.h"
#include "editor/coordinates.h"
#include "editor/output.h"
#include "light/light_command.h"
#include "prompts/prompts.h"
#include "windows/choice_box.h"

namespace {

// ---- Point lights ----

const LightKind pointLight{
    L"Point",
    L"PointLight",
    OdDbLight::kPoint,
    {21289, L"点光源"},
    false,
    false,
    {20049, L"\n输入要更改的选项 [名称(N)/强度(I)/状态(S)/阴影(W)/衰减(A)/颜色(C)/退出(X)] <退出>: "},
    {20050, L"\n输入要更改的选项 [名称(N)/强度因子(I)/状态(S)/光度(P)/阴影(W)/衰减(A)/过滤颜色(C)/退出(X)] <退出>: "},
    {30076,
     L"Name Intensity Status Photometry Hotspot Falloff shadoW Attenuation Color filterColor eXit _Name Intensity "
     L"Status Photometry Hotspot Falloff shadoW Attenuation Color filterColor eXit"}};
const LightKind targetPoint{
    L"Targetpoint",
    L"TargetPoint",
    OdDbLight::kPoint,
    {20151, L"点光源"},
    true,
    true,
    {20070, L"\n输入要更改的选项 [名称(N)/强度(I)/状态(S)/阴影(W)/衰减(A)/颜色(C)/退出(X)] <退出>:"},
    {20066, L"\n输入要更改的选项 [名称(N)/强度因子(I)/状态(S)/光度(P)/阴影(W)/衰减(A)/过滤颜色(C)/退出(X)] <退出>:"},
    {35047,
     L"Name Intensity Status Photometry Hotspot Falloff shadoW Attenuation Color filterColor eXit _Name Intensity "
     L"Status Photometry Hotspot Falloff shadoW Attenuation Color filterColor eXit"}};

class CKvPointLightCmd final : public CKvMultiLight {
  const wchar_t* internalName() const override { return L"POINTLIGHTCMD"; }
  const LightKind& kind() const override { return pointLight; }
};
class CKvTargetPointCmd final : public CKvMultiLight {
  const wchar_t* internalName() const override { return L"TargetPointCmd"; }
  const LightKind& kind() const override { return targetPoint; }
};

// ---- Spot lights ----

constexpr Text outOfRange{20056, L"需要介于 0.00 和 160.00 之间的角度。"}, notPositive{20082, L"\n值必须为 正。"};
constexpr double degree = OdaPI / 180;

const LightKind spotLight{
    L"Spot",
    L"SpotLight",
    OdDbLight::kSpot,
    {21288, L"聚光灯"},
    true,
    true,
    {20051,
     L"\n输入要更改的选项 [名称(N)/强度(I)/状态(S)/聚光角(H)/照射角(F)/阴影(W)/衰减(A)/颜色(C)/退出(X)] <退出>: "},
    {20055,
     L"\n输入要更改的选项 "
     L"[名称(N)/强度因子(I)/状态(S)/光度(P)/聚光角(H)/照射角(F)/阴影(W)/衰减(A)/过滤颜色(C)/退出(X)] <退出>: "},
    {35044,
     L"Name Intensity Status Photometry Hotspot Falloff shadoW Attenuation Color filterColor eXit _Name Intensity "
     L"Status Photometry Hotspot Falloff shadoW Attenuation Color filterColor eXit"}};
const LightKind freeSpot{
    L"Freespot",
    L"FreeSpot",
    OdDbLight::kSpot,
    {20083, L"聚光灯"},
    false,
    false,
    {20074,
     L"\n输入要更改的选项 [名称(N)/强度(I)/状态(S)/聚光角(H)/照射角(F)/阴影(W)/衰减(A)/颜色(C)/退出(X)] <退出>: "},
    {20075,
     L"\n输入要更改的选项 "
     L"[名称(N)/强度因子(I)/状态(S)/光度(P)/聚光角(H)/照射角(F)/阴影(W)/衰减(A)/过滤颜色(C)/退出(X)] <退出>: "},
    {25010,
     L"Name Intensity Status Photometry Hotspot Falloff shadoW Attenuation Color filterColor eXit _Name Intensity "
     L"Status Photometry Hotspot Falloff shadoW Attenuation Color filterColor eXit"}};

// The hotspot stays as it was given, as long as it fits in.
void setFalloff(OdDbLight& light, double degrees) {
  const double falloff = degrees * degree, hotspot = light.hotspotAngle();
  light.setHotspotAndFalloff(hotspot < falloff ? hotspot : std::max(0.0, degrees - 1) * degree, falloff);
}

class CKvSpotLightCmd final : public CKvMultiLight {
  const wchar_t* internalName() const override { return L"SPOTLIGHTCMD"; }
  const LightKind& kind() const override { return spotLight; }
  void promptHotspot() override;
  void promptFalloff() override;
};

constexpr Text askHotspot{21286, L"\n输入聚光角 (0.00-160.00) <%s>: "},
    askFalloff{21287, L"\n输入照射角 (0.00-160.00) <%s>: "};

// False: nothing was given.
bool askConeAngle(const Text& question, const OdString& present, double& angle) {
  for (;;) {
    if (kvedGetReal(formatText(question, present), angle) != RTNORM) return false;
    if (angle >= 0 && angle <= 160) return true;
    kvutPrintf(angle < 0 ? notPositive : outOfRange);
  }
}

void CKvSpotLightCmd::promptHotspot() {
  double angle = light().hotspotAngle() / degree;
  if (!askConeAngle(askHotspot, kvdbRToS(angle, 2), angle)) return;
  light().setHotspotAndFalloff(angle * degree, light().falloffAngle());
}

void CKvSpotLightCmd::promptFalloff() {
  double angle = light().falloffAngle() / degree;
  if (!askConeAngle(askFalloff, kvdbRToS(angle, 2), angle)) return;
  setFalloff(light(), angle);
}

class CKvFreeSpotCmd final : public CKvMultiLight {
  const wchar_t* internalName() const override { return L"FREESPOTCMD"; }
  const LightKind& kind() const override { return freeSpot; }
  void promptHotspot() override;
  void promptFalloff() override;
};

constexpr Text askFreeHotspot{0, L"\nEnter hotspot angle (0.00-160.00) <%s>: "},
    askFreeFalloff{20152, L"\n输入照射角 (0.00-160.00) <%s>: "};

void CKvFreeSpotCmd::promptHotspot() {
  double angle = light().hotspotAngle() / degree;
  if (askConeAngle(askFreeHotspot, kvdbRToS(angle, 2), angle))
    light().setHotspotAndFalloff(angle * degree, light().falloffAngle());
}

void CKvFreeSpotCmd::promptFalloff() {
  double angle = light().falloffAngle() / degree;
  if (askConeAngle(askFreeFalloff, kvdbRToS(angle, 2), angle)) setFalloff(light(), angle);
}

// ---- Web lights ----

constexpr Text needsUnits{20069, L"该命令不允许在 LIGHTINGUNITS = 0 时使用\n"};

const LightKind webLight{
    L"Web",
    L"WebLight",
    OdDbLight::kWeb,
    {20064, L"光域灯光"},
    true,
    true,
    {20057, L"\n输入要更改的选项 [名称(N)/强度因子(I)/状态(S)/光度(P)/光域网(B)/阴影(W)/过滤颜色(C)/退出(X)] <退出>: "},
    {20057, L"\n输入要更改的选项 [名称(N)/强度因子(I)/状态(S)/光度(P)/光域网(B)/阴影(W)/过滤颜色(C)/退出(X)] <退出>: "},
    {35088,
     L"Name Intensityfactor Status Photometry weB shadoW filterColor eXit _Name Intensityfactor Status Photometry weB "
     L"shadoW filterColor eXit"}};
const LightKind freeWeb{
    L"freeweB",
    L"FreeWeb",
    OdDbLight::kWeb,
    {20064, L"光域灯光"},
    false,
    false,
    {20057, L"\n输入要更改的选项 [名称(N)/强度因子(I)/状态(S)/光度(P)/光域网(B)/阴影(W)/过滤颜色(C)/退出(X)] <退出>: "},
    {20057, L"\n输入要更改的选项 [名称(N)/强度因子(I)/状态(S)/光度(P)/光域网(B)/阴影(W)/过滤颜色(C)/退出(X)] <退出>: "},
    {25011,
     L"Name Intensityfactor Status Photometry weB shadoW filterColor eXit _Name Intensityfactor Status Photometry weB "
     L"shadoW filterColor eXit"}};

class WebLightCommand : public CKvMultiLight {
  bool canCreate() const override {
    if (!isPhotometric()) kvutPrintf(needsUnits);
    return isPhotometric();
  }
};
class CKvWebLightCmd final : public WebLightCommand {
  const wchar_t* internalName() const override { return L"WEBLIGHTCMD"; }
  const LightKind& kind() const override { return webLight; }
};
class CKvFreeWebCmd final : public WebLightCommand {
  const wchar_t* internalName() const override { return L"FREEWEBCMD"; }
  const LightKind& kind() const override { return freeWeb; }
};

// ---- Distant light ----

constexpr Text dialogTitle{20206, L"光源 - 光度控制平行光"},
    tooBright{20207, L"光源单位是光度控制单位时，使用平行光可能会导致过度曝光。希望执行什么操作？"},
    refuseIt{20208, L"光源单位是光度控制单位时,禁用平行光 (建议)"}, allowIt{20209, L"允许平行光"},
    alwaysAllow{20210, L"始终允许平行光(不建议)"};
constexpr Text askFrom{20185, L"\n指定光源来向 <0,0,0> 或 [矢量(V)]: "}, askTo{20186, L"\n指定光源去向 <1,1,1>: "},
    samePoint{20212, L"请输入除“自”位置以外的位置。"}, askVector{20213, L"\n指定矢量方向 <0.0000,-0.0100,1.0000>: "},
    badVector{20214, L"\n矢量方向无效。"}, askDistantCandela{20211, L"\n输入强度 (Cd) <%s>: "};
constexpr Keywords vectorOption{20831, L"Vector _Vector"};

const LightKind distantLight{
    L"Distant",
    L"",
    OdDbLight::kDistant,
    {20205, L"平行光"},
    true,
    true,
    {20203, L"\n输入要更改的选项 [名称(N)/强度(I)/状态(S)/阴影(W)/颜色(C)/退出(X)] <退出>: "},
    {20204, L"\n输入要更改的选项 [名称(N)/强度因子(I)/状态(S)/光度(P)/阴影(W)/过滤颜色(C)/退出(X)] <退出>: "},
    {20832,
     L"Name Intensity Status Photometry shadoW Color filterColor eXit _Name Intensity Status Photometry shadoW Color "
     L"filterColor eXit"}};

class CKvDistantLightCmd final : public CKvMultiLight {
  const wchar_t* internalName() const override { return L"distantlightCmd"; }
  const LightKind& kind() const override { return distantLight; }
  bool positionLight() override;
  HostStatus promptPhotometricIntensity() override;
  HostStatus promptDirection();
  HostStatus promptVector();
};

bool CKvDistantLightCmd::positionLight() {
  const ProfileKey settings = currentProfile() / L"Dialogs\\LightSource2Dlg";
  if (!wasCalledFromLisp() && isPhotometric() && shortVariable(L"DEFAULTLIGHTING", 1) &&
      !settings.integer(L"showDialog")) {
    CKvSelectMessageboxDlg box;
    box.SetWindowWidth(560);
    box.SetTitleText(dialogTitle);
    box.SetWarnningText(tooBright);
    box.AddSelectedItem(refuseIt);
    box.AddSelectedItem(allowIt);
    box.SetFirstItem(1);  // as was asked for
    box.SetOnCheckChange([&] { box.EnableSelectedItem(0, !box.IsCheck()); });
    box.SetCheckButtonText(alwaysAllow);
    box.SetCancelButtonText(L"");
    if (box.DoModal() != IDOK) return false;
    settings.setInteger(L"showDialog", box.IsCheck());
    if (box.SelectResult() == 0) return false;
  }
  return promptDirection() == RTNORM;
}

HostStatus CKvDistantLightCmd::promptDirection() {
  OdGePoint3d from, to;
  for (HostStatus status = RTREJ; status != RTNORM && status != RTNONE;) {
    kvedInitGet(0, vectorOption);
    status = kvedGetPoint(nullptr, askFrom, from);
    if (status == RTCAN || status == RTERROR) return status;
    if (status == RTNONE) from = {};
    if (status == RTKWORD) return promptVector();
  }
  light().setPosition(kvdbUcs2Wcs(from));
  for (;;) {
    const HostStatus status = kvedGetPoint(&from, askTo, to);
    if (status == RTCAN) return status;
    if (status == RTNONE) to = {1, 1, 1};
    if (kvdbUcs2Wcs(to) == light().position()) {
      kvutPrintf(samePoint);
      continue;
    }
    return light().setTargetLocation(kvdbUcs2Wcs(to)) == eOk ? RTNORM : RTCAN;
  }
}

HostStatus CKvDistantLightCmd::promptVector() {
  for (;;) {
    OdString typed;
    if (kvedGetString(false, askVector, typed) == RTCAN) return RTCAN;
    OdGeVector3d vector(0, -0.01, 1);
    if (!typed.empty()) {
      double* const axes[] = {&vector.x, &vector.y, &vector.z};
      size_t at = 0, read = 0;
      for (; read < 3 && at <= typed.length(); ++read) {
        const size_t end = read < 2 ? std::min(typed.find(L',', at), typed.length()) : typed.length();
        if (!distanceFromText(typed.substr(at, end - at), *axes[read])) break;
        at = end + 1;
      }
      if (read < 3) vector = {};
    }
    if (vector.length() > 0 && light().setLightDirection(vector.normalize()) == eOk) return RTNORM;
    kvutPrintf(badVector);
  }
}

HostStatus CKvDistantLightCmd::promptPhotometricIntensity() {
  kvedInitGet(0);
  if (kvedGetReal(formatText(askDistantCandela, kvdbRToS(physicalIntensity_, 2)), physicalIntensity_) != RTNORM)
    return RTERROR;
  if (physicalIntensity_ < 0 || physicalIntensity_ > 10000000) physicalIntensity_ = 1500;
  light().setPhysicalIntensityMethod(OdDbLight::kCandela);
  light().setPhysicalIntensity(physicalIntensity_);
  return RTNORM;
}

ANNOUNCE_COMMAND(CKvPointLightCmd);
ANNOUNCE_COMMAND(CKvSpotLightCmd);
ANNOUNCE_COMMAND(CKvWebLightCmd);
ANNOUNCE_COMMAND(CKvTargetPointCmd);
ANNOUNCE_COMMAND(CKvFreeSpotCmd);
ANNOUNCE_COMMAND(CKvFreeWebCmd);
ANNOUNCE_COMMAND(CKvDistantLightCmd);

}  // namespace
