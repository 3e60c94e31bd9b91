// -UNITS: how numbers and angles are written and read.
#include "app/command.h"
#include "app/remembered.h"
#include "core/units.h"
#include "core/variables.h"
#include "editor/input.h"
#include "prompts/number_text.h"
#include "prompts/prompts.h"
#include "settings/whole_number.h"
#include "windows/resources.h"

namespace {

constexpr Text linearMenu{
    26700,
    L"报告格式:      (样例)\n\n  1.  科学    1.55E+01\n  2.  小数    15.50\n  3.  工程    1'%s3.50\"\n"
    L"  4.  建筑    1'%s3%s1/2\"\n  5.  分数    15%s1/2\n\n"
    L"除了工程和建筑以外，这些格式都可以与任何基本测量单位一起使用。\n"
    L"例如，小数模式既可使用英制单位，也可使用公制单位。\n"};
constexpr Text askChoice{26701, L"\n输入选择 1 到 5 <%d>: "};
constexpr Text needsChoice{26702, L"\n需要 1 和 5 之间的整数。\n"};
constexpr Text askDecimals{26703, L"输入小数位数 (0 到 8) <%d>: "};
constexpr Text askFraction{26704, L"\n输入要显示的最小分数的分母\n(1、2、4、8、16、32、64、128 或 256) <%d>: "};
constexpr Text noSuchFraction{26705, L"\n选择无效。\n"};
constexpr Text angleMenu{26706,
                         L"\n角度测量系统:          (样例)\n\n  1.  十进制度数        45.0000\n"
                         L"  2.  度/分/秒          45d0'0\"\n  3.  百分度            50.0000g\n"
                         L"  4.  弧度              0.7854r\n  5.  勘测单位          N%s45d0'0\"%sE\n"};
constexpr Text askAngleDecimals{26707, L"输入角度显示的小数位数 (0 到 8) <%d>: "};
constexpr Text needsDecimals{26708, L"\n需要 0 和 8 之间的整数。\n"};
constexpr Text directionMenu{26709,
                             L"\n角度方向 %s:\n\n   东    3 点  =  %s\n   北   12 点  =  %s\n   西    9 点  =  %s\n"
                             L"   南    6 点  =  %s\n"};
constexpr Text askBaseAngle{26710, L"\n输入角度的起始方向 %s <%s>: "};
constexpr Text askClockwise{26711, L"\n顺时针测量角度？[是(Y)/否(N)] <%s> "};

constexpr int decimalPlaces = 8;

// With degrees, minutes and seconds several typed numbers mean one precision: what AUPREC is for 0 to 8.
constexpr int degMinSecPrecision[] = {0, 1, 1, 2, 2, 3, 4, 5, 6};
// The last one typed is offered again.
constexpr Remembered<int> lastDecimals{L"GlbKey_Units_AngleDecimals", 0, RememberedFor::kProgram};

class CKvSubUnitsCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"-UnitsCmd"; }
  int execute() override;
  HostStatus askLinearFormat(), askLinearPrecision(), askAngleFormat(), askAnglePrecision(), askAngleBase(),
      askDirection();
};

// Enter leaves the variable as it is.
HostStatus answered(HostStatus status, const wchar_t* variable, int value) {
  if (status == RTNONE) return RTNORM;
  return status == RTNORM ? lmutads::setVar(variable, value) : status;
}

int CKvSubUnitsCmd::execute() {
  HostStatus status = askLinearFormat();
  if (status == RTNORM) status = askLinearPrecision();
  if (status == RTNORM) status = askAngleFormat();
  if (status == RTNORM) status = askAnglePrecision();
  if (status != RTNORM) return status;
  constexpr int international = 2;
  lmutads::setVar(L"LIGHTINGUNITS", international);
  status = askAngleBase();
  return status == RTNORM ? askDirection() : status;
}

HostStatus CKvSubUnitsCmd::askLinearFormat() {
  const bool asTyped = shortVariable(L"UNITMODE") == 1;
  const wchar_t *dash = asTyped ? L"" : L"-", *blank = asTyped ? L"-" : L" ";
  kvutPrintf(linearMenu, dash, dash, blank, blank);
  int unit = shortVariable(L"LUNITS");
  const HostStatus status = askWholeNumber(formatText(askChoice, unit), 1, 5, needsChoice, unit);
  return answered(status, L"LUNITS", unit);
}

HostStatus CKvSubUnitsCmd::askLinearPrecision() {
  const int unit = shortVariable(L"LUNITS");
  int precision = shortVariable(L"LUPREC");
  if (unit != kArchitectural && unit != kFractional) {
    const HostStatus status =
        askWholeNumber(formatText(askDecimals, precision), 0, decimalPlaces, needsDecimals, precision);
    return answered(status, L"LUPREC", precision);
  }
  for (;;) {
    int fraction = 0;
    const HostStatus status =
        askWholeNumber(formatText(askFraction, 1 << precision), 1, 1 << decimalPlaces, noSuchFraction, fraction);
    if (status != RTNORM) return answered(status, L"LUPREC", precision);
    for (int i = 0; i <= decimalPlaces; ++i) {
      if (fraction == 1 << i) return lmutads::setVar(L"LUPREC", i);
    }
    printfTerminalLsp(noSuchFraction);
  }
}

HostStatus CKvSubUnitsCmd::askAngleFormat() {
  const wchar_t* blank = shortVariable(L"UNITMODE") == 1 ? L"" : L" ";
  kvutPrintf(angleMenu, blank, blank);
  int unit = shortVariable(L"AUNITS") + 1;
  const HostStatus status = askWholeNumber(formatText(askChoice, unit), 1, 5, needsChoice, unit);
  return answered(status, L"AUNITS", unit - 1);
}

HostStatus CKvSubUnitsCmd::askAnglePrecision() {
  const bool degMinSec = shortVariable(L"AUNITS") == kDegMinSec;
  const int now = shortVariable(L"AUPREC");
  int decimals = now;
  if (degMinSec && now <= degMinSecPrecision[decimalPlaces]) {
    const int last = lastDecimals.get();
    const bool isLast = last >= 0 && last <= decimalPlaces && degMinSecPrecision[last] == now;
    decimals =
        isLast ? last : int(std::find(degMinSecPrecision, std::end(degMinSecPrecision), now) - degMinSecPrecision);
  }
  const HostStatus status =
      askWholeNumber(formatText(askAngleDecimals, decimals), 0, decimalPlaces, needsDecimals, decimals);
  if (status == RTNORM) lastDecimals.set(decimals);
  return answered(status, L"AUPREC", degMinSec && status == RTNORM ? degMinSecPrecision[decimals] : decimals);
}

// The directions are told and typed as if angles began in the east.
HostStatus CKvSubUnitsCmd::askAngleBase() {
  double base = realVariable(L"ANGBASE");
  HostStatus status;
  {
    const TemporaryVariable east(L"ANGBASE", 0.0);
    const OdString zero = formatAngleDimzin0(0);
    kvutPrintf(directionMenu, zero, zero, formatAngleDimzin0(OdaPI2), formatAngleDimzin0(OdaPI),
               formatAngleDimzin0(3 * OdaPI2));
    kvedInitGet(0);
    status = kvedGetOrient(nullptr, formatText(askBaseAngle, kvdbAngToS(0), kvdbAngToS(base)), base);
  }
  if (status == RTNORM) return lmutads::setVar(L"ANGBASE", base);
  return status == RTNONE ? RTNORM : status;
}

HostStatus CKvSubUnitsCmd::askDirection() {
  bool clockwise = shortVariable(L"ANGDIR") == 1;
  const HostStatus status = askYesNo(formatText(askClockwise, clockwise ? L"Y" : L"N"), clockwise, clockwise);
  return status == RTNORM ? lmutads::setVar(L"ANGDIR", int(clockwise)) : status;
}

ANNOUNCE_COMMAND(CKvSubUnitsCmd);

}  // namespace
