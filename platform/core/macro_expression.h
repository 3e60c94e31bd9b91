// Texts of drawings with expressions that are worked out when they are shown, as in fields and remote texts:
//
//   evaluateMacro(L"File: $(getvar,dwgname)")             "File: plan.dwg"
//   evaluateMacro(L"$(if,$(=,$(getvar,measurement),1),mm,inches)")
//
// $(+,…) - * / = != < > <= >= and or xor eq if eval fix getvar getenv index nth strlen substr upper rtos angtos
// edtime linelen. A comma or bracket within quotation marks is text. What makes no sense shows as "$?",
// "$(name)??" (there is no such function) or "$(name,??)" (it can't take these values). Only edtime takes dates, and
// they only show: nothing is decided by when a text is worked out.
#pragma once
#include "core/resbuf.h"

// Some make ever more of themselves: all results within one text have so many letters together, then "$?" shows.
constexpr size_t mostResultLetters = 1 << 15;
struct MacroState {
  OdString tab;                        // on which the text lies: its CTAB
  size_t letters = mostResultLetters;  // left for results
  bool isKnown = true;                 // false: something makes no sense
  std::vector<OdString> dates{};       // put in when all else is worked out
};
OdString evaluateMacro(std::wstring_view text, MacroState& state);
inline OdString evaluateMacro(std::wstring_view text, const OdString& tab = {}) {
  MacroState state{tab};
  return evaluateMacro(text, state);
}

// For texts of drawings. Somebody else may have written them, and gets the drawing back: they know what title blocks
// tell, but not how somebody works or where he looks, and so say the same on the screen, on pages and in files.
bool getVariableForText(const OdString& name, OdResBuf& value);
