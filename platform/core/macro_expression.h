// Texts of drawings with expressions that are worked out when they are shown, as in fields and remote texts:
//
//   evaluateMacro(L"Layer: $(getvar,clayer)")             "Layer: Walls"
//   evaluateMacro(L"$(if,$(=,$(getvar,orthomode),1),on,off)")
//
// $(+,…) - * / = != < > <= >= and or xor eq if eval fix getvar getenv index nth strlen substr upper rtos angtos
// edtime linelen. A comma or bracket within quotation marks is text. What makes no sense shows as "$?",
// "$(name)??" (there is no such function) or "$(name,??)" (it can't take these values).
#pragma once
#include "core/resbuf.h"

// Some make ever more of themselves: all results within one text have so many letters together, then "$?" shows.
constexpr size_t mostResultLetters = 1 << 15;
// The tab on which the text lies is its CTAB. Not known: whatever the drawing says, some of it can't be told here.
OdString evaluateMacro(std::wstring_view text, const OdString& tab, size_t& letters, bool& isKnown);
inline OdString evaluateMacro(std::wstring_view text, const OdString& tab = {}) {
  size_t letters = mostResultLetters;
  bool isKnown;
  return evaluateMacro(text, tab, letters, isKnown);
}

// For texts of drawings. Somebody else may have written them, and gets the drawing back: they know what belongs to it,
// and for title blocks the user's name and the date.
bool getVariableForText(const OdString& name, OdResBuf& value);
