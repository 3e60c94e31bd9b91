// Editing a text in place: one way for all commands that let users write. At the console, a text that is there shows
// first, then lines are typed until an empty one. Each is a paragraph and may hold format codes. An empty first line
// keeps the text as it is, "." empties it, Esc cancels and changes nothing. Codes of fields become fields.
//
//   if (!kvedEditMTextInteractive(*mtext)) return RTCAN;     // mtext, a table cell, a leader's annotation …
//   if (editTextInPlace(*dimension)) …                       // whatever has a text of its own
//
// In a window texts of several lines are written where they stand (writeInPlace). Those without a place are typed into
// the field for the answer, which holds the old text, one paragraph after the other.
//
// A dialog steps aside meanwhile: BeginEditorCommand before, CompleteEditorCommand or CancelEditorCommand after.
#pragma once
#include "core/text.h"
#include "database/id.h"

class OdDbEntity;
class OdDbMText;

// All answer true when the user accepted the text, also one that he left as it was.
bool editTextLines(OdString& contents);  // paragraphs are joined by \P
// What shows the text so far steps aside meanwhile.
bool kvedEditMTextInteractive(OdDbMText& text, OdDbObjectId shownBy = {});
// A text, a text of several lines, an attribute or its definition, a dimension, open for write; nothing else.
bool editTextInPlace(OdDbEntity& entity);
// A window where texts of several lines are written in their place; null where there is none. False: given up.
extern bool (*writeInPlace)(OdDbMText& text);
// Puts a text into the field of the next answer; null where there is none.
extern void (*startWithText)(const OdString& text);
extern OdString (*textTypedSoFar)();  // into that field
// Where texts have neighbors, as in the cells of a table, Tab and Enter end one and tell here where they lead.
enum { kToPreviousText = -1, kToNextText = 1, kToTextBelow = 2, kIntoTexts = 3 };
extern int* tabbed;
extern std::vector<std::vector<OdString>> pastedTexts;  // rows for kIntoTexts: this text, those beside and below it
extern bool* clickedBeside;  // while a text is edited: a click in the drawing ends it, and tells so here
bool hasEditableText(const OdDbEntity& entity);
