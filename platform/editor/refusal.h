// Error messages: why a command can't do what was asked, or why an answer can't be used. A script run with --stop ends
// there.
//
//   if (layer.isNull()) return refuse(noSuchLayer, name);
//   refuseAnswer(mustBePositive);   and ask again
#pragma once
#include "core/result.h"
#include "editor/input.h"
#include "editor/output.h"

// What a function returns after a refusal: RTERROR as a status, false as a bool.
struct Refusal {
  operator HostStatus() const { return RTERROR; }
  operator int() const { return RTERROR; }
  operator bool() const { return false; }
};

void printRefusal(const OdString& reason);  // after Esc, reports the interruption instead
template <class... A>
Refusal refuse(std::wstring_view reason, const A&... arguments) {
  printRefusal(formatText(reason, arguments...));
  return {};
}
// Also discards the rest of the script or expression that gave the answer.
template <class... A>
Refusal refuseAnswer(std::wstring_view reason, const A&... arguments) {
  kvedTerminalLsp();
  return refuse(reason, arguments...);
}
