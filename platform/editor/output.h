// Output of the editor other than prompts: messages, redraws, regeneration, draw order. kvutPrintf is declared in
// core/text.h.
#pragma once
#include <functional>

#include "core/text.h"
#include "database/id.h"
#include "geometry/point.h"

class OdDbEntity;
class SelectionSet;

// Sets where command-line output goes; the default is standard output.
void showCommandLine(std::function<void(const OdString&)> sink);
// Sets a callback for rejected answers, called after the reason was printed.
void onRefusal(std::function<void()> act);
void noteRefusal();
// Whether to print answers of scripts after the prompts, as if they were typed.
void echoAnswers(bool on);
// Call when the user has typed a line at a console: its first answer isn't echoed, and the cursor is at the start of a
// line.
void lineWasTyped();

// Always prints the text. kvutPrintf is silent while a program runs commands with CMDECHO 0.
void kvedPrompt(const OdString& text);
template <class... A>
void kvedPromptF(std::wstring_view pattern, const A&... arguments) {
  kvedPrompt(formatText(pattern, arguments...));
}
void kvedAlert(const OdString& text);  // message box with an OK button

enum RedrawMode { kRedrawEntity = 1, kHideEntity = 2, kHighlightEntity = 3, kUnhighlightEntity = 4 };
void kvedRedraw(OdDbObjectId id, int mode);
void kvedRedraw(const SelectionSet& set, int mode);
void kvedRedraw(int mode = 0);  // redraws the view without temporary vectors; mode 4 removes all highlighting
// Draws a temporary vector (UCS). Colour -1 inverts the pixels, so drawing it twice removes it.
void kvedGrDraw(const OdGePoint3d& from, const OdGePoint3d& to, int color, bool highlighted = false);
struct TemporaryVector {
  OdGePoint3d from, to;  // WCS
  int color;
  bool highlighted;
};
const std::vector<TemporaryVector>& temporaryVectors();  // cleared by the next redraw

// Schedules a regeneration for the end of the command.
enum RegenWhat : uint32_t {
  kRegenBlockReferences = 4,
  kRegenTextStyles = 5,
  kRegenDimensionStyles = 6,
  kRegenLayers = 8,
  kRegenObjects = 10,
  kRegenBlocks = 11,  // contents of blocks
  kRegenEverything = 0xFFFFFFFF,
};
void kvedPostRegen(uint32_t what, const OdDbObjectIdArray& ids = {});
void runPostedRegens();
inline void kvedUpdateDisplay() {}  // pictures are drawn on demand
void kvdbEntUpd(OdDbObjectId id);
namespace lmutads {
void KvedRegen();
void KvedRegenAll();
}  // namespace lmutads

// Moves objects within the draw order of their space.
enum DrawOrder { kBehindAll = 1, kInFrontOfAll = 2, kBelowReference = 3, kAboveReference = 4 };
HostStatus kvedDrawOrderInherit(OdDbObjectId reference, const OdDbObjectIdArray& ids, DrawOrder how);
namespace lmutads {
void sortAarryByDrawOrder(OdDbObjectIdArray& ids);  // bottom to top
}

// Switches between the text window and the drawing. A console shows both; set by the program's window.
extern void (*showTextWindow)(bool on);
inline void kvedTextScr() { showTextWindow(true); }
inline void kvedGraphScr() { showTextWindow(false); }
