// Evaluates the $(…) expressions in texts of a drawing, as used by fields and remote texts:
//
//   evaluateMacro(L"Layer: $(getvar,clayer)")             "Layer: Walls"
//   evaluateMacro(L"$(if,$(=,$(getvar,orthomode),1),on,off)")
//
// $(+,…) - * / = != < > <= >= and or xor eq if eval fix getvar getenv index nth strlen substr upper rtos angtos
// edtime linelen. Commas and brackets within quotation marks are literal. Invalid expressions show as "$?",
// "$(name)??" (unknown function) or "$(name,??)" (invalid arguments).
#pragma once
#include "core/resbuf.h"

// Limit for the combined length of all results in one text, since expressions can expand exponentially. Beyond it "$?"
// shows.
constexpr size_t mostResultLetters = 1 << 15;
// `tab` is the name of the layout that contains the text: there it is the value of CTAB. `isKnown` is false when the
// text uses values that aren't available here.
OdString evaluateMacro(std::wstring_view text, const OdString& tab, size_t& letters, bool& isKnown);
inline OdString evaluateMacro(std::wstring_view text, const OdString& tab = {}) {
  size_t letters = mostResultLetters;
  bool isKnown;
  return evaluateMacro(text, tab, letters, isKnown);
}

// Value of a system variable for texts in drawings. The text may have been written by somebody else who gets the
// drawing back, so only variables of the drawing are available, plus the user's name and the date for title blocks.
bool getVariableForText(const OdString& name, OdResBuf& value);
