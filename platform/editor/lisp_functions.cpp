#include "editor/lisp_functions.h"

#include "core/translation.h"
#include "database/entity_lists.h"
#include "editor/command_stack.h"
#include "editor/lisp.h"
#include "editor/output.h"

namespace {

OdResBufList nil() { return {OdResBuf(RTNIL)}; }

bool isWhole(const OdResBuf& number) { return number.type == RTSHORT || number.type == RTLONG; }

const OdResBuf& numberIn(const OdResBufList& value) {
  if (value.size() != 1 || !(isWhole(value[0]) || value[0].type == RTREAL))
    throw LispError{Text{0, L"a number is required"}};
  return value[0];
}

// The result is an integer if all arguments are and it doesn't overflow.
template <class Calculate>
OdResBufList fold(const LispArguments& arguments, Calculate calculate) {
  if (arguments.empty()) return {OdResBuf(RTSHORT, 0)};
  bool whole = isWhole(numberIn(arguments[0]));
  double result = arguments[0][0].real();
  for (size_t i = 1; i < arguments.size(); ++i) {
    whole = whole && isWhole(numberIn(arguments[i]));
    result = calculate(result, numberIn(arguments[i]).real());
    if (whole) result = std::trunc(result);
  }
  if (whole && std::abs(result) < 2147483648.0) return {OdResBuf(RTLONG, int64_t(result))};
  return {OdResBuf(RTREAL, result)};
}

OdResBufList add(const LispArguments& all) {
  return fold(all, [](double a, double b) { return a + b; });
}
OdResBufList subtract(const LispArguments& all) {
  if (all.size() == 1) return fold({{OdResBuf(RTSHORT, 0)}, all[0]}, [](double a, double b) { return a - b; });
  return fold(all, [](double a, double b) { return a - b; });
}
OdResBufList multiply(const LispArguments& all) {
  return fold(all, [](double a, double b) { return a * b; });
}
OdResBufList divide(const LispArguments& all) {
  return fold(all, [](double a, double b) {
    if (b == 0) throw LispError{Text{0, L"division by zero"}};
    return a / b;
  });
}

// The n-th element of a point or a list.
template <int n>
OdResBufList item(const LispArguments& all) {
  if (all.size() != 1) throw LispError{Text{0, L"exactly one list is required"}};
  const OdResBufList& list = all[0];
  if (list[0].type == RTPOINT || list[0].type == RT3DPOINT) {
    const OdGePoint3d p = list[0].point();
    if (n == 2 && list[0].type == RTPOINT) return nil();
    return {OdResBuf(RTREAL, n == 0 ? p.x : n == 1 ? p.y : p.z)};
  }
  if (list[0].type != RTLB) return nil();
  int depth = 0, at = 0;
  OdResBufList found;
  for (size_t i = 1; i + 1 < list.size(); ++i) {
    depth += (list[i].type == RTLB) - (list[i].type == RTLE);
    if (at == n) found.push_back(list[i]);
    if (depth == 0) ++at;
  }
  return found.empty() ? nil() : found;
}

OdResBufList join(const LispArguments& all) {
  OdString text;
  for (const OdResBufList& part : all) {
    if (part.size() != 1 || part[0].type != RTSTR) throw LispError{Text{0, L"strcat accepts only strings"}};
    text += part[0].text();
  }
  return {OdResBuf(RTSTR, text)};
}

OdResBufList last(const LispArguments& all) { return all.empty() ? nil() : all.back(); }

OdResBufList print(const LispArguments& all) {
  const OdResBufList value = last(all);
  const bool isText = value.size() == 1 && value[0].type == RTSTR;
  if (!all.empty()) kvedPrompt(isText ? value[0].text() : lispText(value));
  return value;
}

OdResBufList lastEntity(const LispArguments&) {
  const OdDbObjectId id = kvdbEntLast();
  return id ? OdResBufList{idGroup(RTENAME, id)} : nil();
}

// The next command shows its dialog although a program starts it.
OdResBufList requestDialog(const LispArguments&) {
  kvedInitDialog(true);
  return nil();
}

}  // namespace

LispFunction lispFunction(const OdString& name) {
  static constexpr struct {
    const wchar_t* name;
    LispFunction function;
  } functions[] = {{L"+", add},       {L"-", subtract},   {L"*", multiply},         {L"/", divide},
                   {L"CAR", item<0>}, {L"CADR", item<1>}, {L"CADDR", item<2>},      {L"STRCAT", join},
                   {L"PRINC", print}, {L"PROGN", last},   {L"ENTLAST", lastEntity}, {L"INITDIA", requestDialog}};
  for (const auto& row : functions) {
    if (equalNoCase(row.name, name)) return row.function;
  }
  return nullptr;
}
