#include "editor/color_prompt.h"

#include "core/color_books.h"
#include "core/translation.h"
#include "editor/input.h"
#include "editor/refusal.h"
#include "windows/color_combo_box.h"

static constexpr Text askBook{20078, L"\nEnter color book name: "}, noBook{20079, L"\nColor book not found."};
static constexpr Text askName{20080, L"\nEnter color name: "}, noColor{20081, L"\nColor not found."};
// "B" and "C" are blue and cyan.
static constexpr Keywords options{L"COlorbook"}, allOptions{L"BYLayer BYBlock COlorbook"};

bool promptColorBookColor(OdCmColor& color) {
  static OdString lastBook;
  const std::vector<OdString> books = EnumBookNames();
  OdString book, name;
  for (;;) {
    if (kvedGetString(true, askBook, book) != RTNORM || (book.empty() && lastBook.empty())) return false;
    if (book.empty()) book = lastBook;
    if (std::ranges::any_of(books, [&](const OdString& known) { return equalNoCase(known, book); })) break;
    refuse(noBook);
  }
  for (;;) {
    if (kvedGetString(true, askName, name) != RTNORM || name.empty()) return false;
    if (kvcmGetColorFromColorBookName(color, book, name)) break;
    refuse(noColor);
  }
  lastBook = color.bookName();
  return true;
}

bool kvedSetColorPromptEx(const OdString& prompt, OdCmColor& color, bool byLayerAndBlock, bool& negative) {
  OdString question = prompt.empty() ? OdString(Text{0, L"\nColor"}) : prompt;
  question.trimRight(L" :");
  if (question.find(L'<') == question.npos) {
    question +=
        byLayerAndBlock ? OdString(Text{0, L" or [ByLayer/ByBlock/COlorbook]"}) : OdString(Text{0, L" or [COlorbook]"});
    if (byLayerAndBlock || !color.isByLayer()) question += formatText(L" <%s>", colorInWords(color));
  }
  question += L": ";
  for (;;) {
    OdString text;
    kvedInitGet(kAnyText, byLayerAndBlock ? allOptions : options);
    const HostStatus status = kvedGetKword(question, text);
    if (status == RTNONE) return true;
    if (status != RTNORM) return false;
    if (text == options) {
      negative = false;
      if (promptColorBookColor(color)) return true;
      continue;
    }
    negative = text.starts_with(L"-");
    if (colorFromAnswer(negative ? text.mid(1) : text, byLayerAndBlock, color)) return true;
    refuse(byLayerAndBlock
               ? Text{0, L"\nA color is a number from 1 to 255, a name, red,green,blue, ByLayer or ByBlock."}
               : Text{0, L"\nA color is a number from 1 to 255, a name, or red,green,blue."});
  }
}

bool kvedSetColorPrompt(const OdString& prompt, OdCmColor& color, bool byLayerAndBlock) {
  for (;;) {
    bool negative = false;
    OdCmColor chosen = color;
    if (!kvedSetColorPromptEx(prompt, chosen, byLayerAndBlock, negative)) return false;
    if (negative) continue;
    color = chosen;
    return true;
  }
}
