// Functions of one number. Angles are in degrees.
#include "calc/function.h"
#include "windows/resources.h"

namespace {

constexpr Text overflow{51013, L"数值溢出"};
constexpr Text tangentRefused{51037, L"函数 TANG 不接受 90+k*180 度的参数"};
constexpr Text positiveNeeded{51129, L"函数 %s 需要正参数"};
constexpr Text positiveNeededByLn{51142, L"函数 LN 需要正参数"};
constexpr Text rootOfNegative{51131, L"SQRT 的参数不能为负值"};
constexpr Text outsideOfOne{51141, L"ASIN 和 ACOS 的参数必须介于 -1 和 1 之间"};

constexpr double degree = OdaPI / 180;

double checked(bool ok, const OdString& message, double value) { return ok ? value : throw CalError{message}; }
double limited(double value) { return checked(value <= 1.7e308, overflow, value); }

// Halves go up.
double rounded(double x) {
  const double above = std::ceil(x);
  return above - x > 0.5 ? std::floor(x) : above;
}

#define NUMBER_FUNCTION(NAME, ...)                                           \
  const CalFunction function##NAME{L"" #NAME, [](const CalValues& given) {   \
                                     calRequireOne(given, 1, L"" #NAME);     \
                                     const double x = given[0].value.real(); \
                                     return calReal(__VA_ARGS__);            \
                                   }};

NUMBER_FUNCTION(D2R, x* degree)
NUMBER_FUNCTION(R2D, x / degree)
NUMBER_FUNCTION(LOG, checked(x > 0, formatText(positiveNeeded, L"LOG"), std::log10(x)))
NUMBER_FUNCTION(LN, checked(x > 0, positiveNeededByLn, std::log(x)))
NUMBER_FUNCTION(EXP, limited(std::exp(x)))
NUMBER_FUNCTION(EXP10, limited(std::pow(10, x)))
NUMBER_FUNCTION(SQR, limited(x* x))
NUMBER_FUNCTION(SQRT, checked(x >= 0, rootOfNegative, std::sqrt(x)))
NUMBER_FUNCTION(ROUND, rounded(x))
NUMBER_FUNCTION(TRUNC, std::trunc(x))
NUMBER_FUNCTION(SIN, std::sin(x* degree))
NUMBER_FUNCTION(COS, std::sin(x* degree) == 1 ? 0 : std::cos(x * degree))
NUMBER_FUNCTION(TANG, checked(std::abs(std::sin(x* degree)) != 1, tangentRefused, std::tan(x* degree)))
NUMBER_FUNCTION(ASIN, checked(std::abs(x) <= 1, outsideOfOne, std::asin(x) / degree))
NUMBER_FUNCTION(ACOS, checked(std::abs(x) <= 1, outsideOfOne, std::acos(x) / degree))
NUMBER_FUNCTION(ATAN, std::atan(x) / degree)

}  // namespace
