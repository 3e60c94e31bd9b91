// Questions that many commands ask.
#pragma once
#include "editor/input.h"
#include "editor/jig.h"
#include "editor/monitors.h"
#include "editor/output.h"

class KvApDocument;

// Which word of the list the last prompt was answered with, from 1; 0 for another text. Options are numbered beside
// their list, as drags answer them:
//
//   constexpr Keywords modeOptions{L"Chamfer Elevation"};
//   enum ModeOption { kChamfer = 1, kElevation };
//   switch (chosenKeyword(modeOptions)) { case kChamfer: return askChamfer(); …
int chosenKeyword(const OdString& keywords);

// A point in the WCS, as drags give it; kvedGetPoint answers in the UCS. After kvedInitGet, as all prompts.
HostStatus askPoint(const OdString& prompt, OdGePoint3d& point);
HostStatus askPoint(const OdGePoint3d& base, const OdString& prompt, OdGePoint3d& point);  // from a base, WCS
// From a base, until it lies elsewhere: `isSame` is said otherwise. Enter is no answer.
HostStatus askOtherPoint(const OdGePoint3d& base, const OdString& prompt, const OdString& isSame, OdGePoint3d& point);

// Yes or No: other answers are refused by the prompt itself. Enter gives the default; RTCAN on Esc.
HostStatus askYesNo(const OdString& prompt, bool defaultIsYes, bool& yes);
// Two older forms, for the commands that have them. This one adds "[Yes/No] <No>: " to the question; Enter: RTNONE with
// the default.
HostStatus promptYesNo(const OdString& question, bool defaultIsYes, bool& yes, bool extraNewline = false);
// As a text, so that "_y" and "ye" count too.
HostStatus getYesNoByString(const OdString& prompt, bool defaultIsYes, bool& yes);
// Before a file of a typed name is written. RTNORM also where there is none, RTREJ when the user keeps it.
HostStatus askToReplace(const OdString& file);
// Through a drag, WCS. An empty prompt asks to pick a point. RTKWORD: one of the keywords.
HostStatus getPointByJig(const OdGePoint3d* base, const OdString& prompt, const OdString& keywords, OdGePoint3d& point,
                         bool noLimitsCheck = false);
inline HostStatus getPointSimple(const OdString& prompt, OdGePoint3d& point) {
  return getPointByJig(nullptr, prompt, {}, point);
}
// Radians as the user typed or showed them; ANGBASE does not count for a typed angle.
HostStatus getRawAngle(const OdGePoint3d* base, const OdString& prompt, double& angle);
HostStatus getRawAngleTyped(const OdString& prompt, double& angle, bool& typed);
// An angle to turn by, counter-clockwise: what is typed counts in the ANGDIR sense, with its sign and all its turns.
HostStatus getTurn(const OdGePoint3d* base, const OdString& prompt, double& angle);
// The angle of the prompt just answered, when a negative one was typed; else the one given. With `direction` the sign
// goes there and the angle comes back positive, within one turn.
double acquireJigAngleString(double angle, double* direction = nullptr);
// What was typed at the prompt just answered.
inline HostStatus acquireStringByJig(OdString& text) {
  return KvEdJig().acquireString(text) == KvEdJig::kNormal ? RTNORM : RTERROR;
}
// An angle that counts from ANGBASE in the ANGDIR sense, as drags give it, from the X axis.
double angleFromXAxis(double angle);
// Refuses an answer: says why and drops what is left of the script or expression that gave it.
template <class... A>
void printfTerminalLsp(std::wstring_view pattern, const A&... arguments) {
  kvutPrintf(pattern, arguments...);
  noteRefusal();
  kvedTerminalLsp();
}

// Keeps how the last point of the current document was given, as long as it lives: on the stack, around one prompt.
class CKvEdFunEx final : public KvEdInputContextReactor {
 public:
  CKvEdFunEx();
  ~CKvEdFunEx() override;
  CKvEdFunEx(const CKvEdFunEx&) = delete;
  bool isKeywordCaptured() const { return typed_; }  // or any other text
  void capturedTextToRawAngle(double& angle) const;

 private:
  void endGetPoint(HostStatus status, const OdGePoint3d& point, const OdString& text) override;

  KvApDocument* const document_;
  bool typed_ = false;
  OdString text_;
};
