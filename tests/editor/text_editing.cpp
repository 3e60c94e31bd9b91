/*
 * Runs in-place text editing twice over typed answers and once over a text box held in a static
 * string. The typed tests queue their lines first and then call the editor, which takes them as
 * its answers. The last test sets two global input hooks, lets a menu macro take over from a
 * waiting command, and must clear the hooks at its end, or later tests would go on using its
 * string.
 */
#include "editor/text_editing.h"

#include "annotation/linear_dimension.h"
#include "blocks/attribute.h"
#include "command_line.h"
#include "entities/line.h"

using TextEditing = CommandLine;

TEST_F(TextEditing, ReachesEveryKindOfText) {
  OdDbRotatedDimension dimension;
  // The first edit takes the text and the empty line that ends it. The dot stays queued for the
  // second edit, where it empties the text.
  type(L"about <>\n\n.\n");
  EXPECT_TRUE(editTextInPlace(dimension));
  EXPECT_EQ(dimension.dimensionText(), L"about <>");
  EXPECT_TRUE(editTextInPlace(dimension));
  EXPECT_EQ(dimension.dimensionText(), L"");

  OdDbAttribute attribute({0, 0, 0}, L"old", L"TAG");
  type(L"new one\n");
  EXPECT_TRUE(editTextInPlace(attribute));
  EXPECT_EQ(attribute.textString(), L"new one");
  attribute.convertIntoMTextAttribute(true);
  type(L"one\ntwo\n\n");
  EXPECT_TRUE(editTextInPlace(attribute));
  EXPECT_EQ(attribute.getMTextAttribute()->contents(), L"one\\Ptwo");

  OdDbLine line;
  EXPECT_FALSE(editTextInPlace(line));
}

TEST_F(TextEditing, EscLeavesTheTextAsItWas) {
  OdDbMText text;
  text.setContents(L"old");
  type(L"new\n");
  document->input().escape();
  EXPECT_FALSE(kvedEditMTextInteractive(text));
  EXPECT_EQ(text.contents(), L"old");
}

// A click on a tool ends the question: its text stays where it was written, and answers none of the tool's questions.
TEST_F(TextEditing, KeepsWhatIsWrittenWhenACommandTakesOver) {
  static OdString field;
  setInputText = [](const OdString& text) { field = text; };
  // Plays a user who is still typing: 17 comes back as 178, while ash and an empty box come back
  // as they are.
  inputText = [] { return field.empty() || field == L"ash" ? field : OdString(field + L"8"); };
  OdDbAttribute first({0, 0, 0}, L"17", L"TAG"), second({0, 0, 0}, L"ash", L"TAG");
  command(L"WRITE", 0, [&] {
    document->input().runMacro(L"^C^CDRAW;");
    EXPECT_TRUE(editTextInPlace(first));
    EXPECT_TRUE(editTextInPlace(second));
  });
  OdString answer = L"none";
  command(L"DRAW", 0, [&] { kvedGetString(true, L"", answer); });
  type(L"WRITE\n");
  runAll();
  field = L"co";  // a name that was begun
  kvedMenuMacro(L"DRAW;");
  EXPECT_EQ(field, L"");
  runAll();
  setInputText = nullptr;
  inputText = nullptr;
  EXPECT_EQ(first.textString(), L"178");
  EXPECT_EQ(second.textString(), L"ash");
  EXPECT_EQ(field, L"");
  EXPECT_EQ(answer, L"none");
}
