// Editing texts interactively, used by all commands that create or change text. At the console, the existing text is
// printed, then the user types lines until an empty one. Each line is a paragraph and may contain format codes. An
// empty first line keeps the text, "." clears it, Esc cancels. Field codes become fields.
//
//   if (!kvedEditMTextInteractive(*mtext)) return RTCAN;     // mtext, a table cell, a leader's annotation …
//   if (editTextInPlace(*dimension)) …                       // any entity with a text
//
// With a window, multi-line texts are edited in place in the drawing (editInPlace). Texts without a position are
// edited in the command-line field, one paragraph after the other.
//
// Dialogs must be hidden meanwhile: BeginEditorCommand before, CompleteEditorCommand or CancelEditorCommand after.
#pragma once
#include "core/text.h"
#include "database/id.h"

class OdDbEntity;
class OdDbMText;

// These functions return true if the user accepted the text, even if unchanged.
bool editTextLines(OdString& contents);  // paragraphs are separated by \P
// The entity `shownBy`, which displays the old text, is hidden meanwhile.
bool kvedEditMTextInteractive(OdDbMText& text, OdDbObjectId shownBy = {});
// Edits the text of a text, mtext, attribute, attribute definition or dimension that is open for write. Returns false
// for other entities.
bool editTextInPlace(OdDbEntity& entity);
// Opens the in-place editor of the window; returns false if cancelled. Null if there is no window.
extern bool (*editInPlace)(OdDbMText& text);
// Fills the input field of the command line. Null if there is none.
extern void (*setInputText)(const OdString& text);
extern OdString (*inputText)();  // current contents of that field
// Tab, Enter, arrows, Esc and a click end the editing of a table cell and choose the text that is edited next.
enum NextText {
  kToPreviousText = -1,
  kNoNextText,
  kToNextText,
  kToTextBelow,
  kIntoTexts,
  kStayAtText,
  kToTextAtCursor,
  kToTextAbove,
  kToTextAtLeft,
  kToTextAtRight
};
struct EditedCell {
  NextText next = kNoNextText;
  std::vector<std::vector<OdString>> pasted;  // for kIntoTexts: rows of texts for this and the following cells
};
extern EditedCell* editedCell;  // null while other texts are edited
extern bool* clickedBeside;     // set to true if a click in the drawing ended the editing
bool hasEditableText(const OdDbEntity& entity);
