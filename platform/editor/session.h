// EditorSession: the state of one document's command line, shared by prompts, selections and commands.
#pragma once
#include "database/reactors.h"
#include "editor/grips.h"
#include "editor/input_queue.h"
#include "editor/keywords.h"
#include "editor/monitors.h"
#include "editor/snap.h"
#include "editor/views.h"
#include "graphics/transient_graphics.h"

class KvApDocument;
class KvEdSSGetFilter;
class OdDbDatabase;
struct OdEdCommand;
struct PointQuestion;

struct RunningCommand {
  OdString name;
  uint32_t flags = 0;
  bool byProgram = false;    // started by another command or by an expression
  bool transparent = false;  // runs inside the prompt of the previous command
  bool selects = false;      // sets the pickfirst set itself, so that is kept afterwards
  bool hasReadPickfirst = false;
  bool isBegun = false;  // the user has given at least one answer
  const bool* hasChangedObjects = nullptr;
};

// Answers provided by a program that runs a command. After an error the rest is discarded and the user continues.
struct ProgramInput {
  InputQueue queue;
  bool brokenOff = false;
  bool staysOpen = false;  // the user may continue when the answers are used up
};

// A point that is read and written in the current UCS, but stored in WCS, so that it stays in place when the UCS
// changes.
class UcsPoint {
 public:
  operator OdGePoint3d() const;
  UcsPoint& operator=(const OdGePoint3d& ucs);

 private:
  OdGePoint3d world_;
};

struct EditorSession {
  KvApDocument* document = nullptr;
  OdDbDatabase* database() const;

  // Input
  InputQueue input;
  std::vector<ProgramInput*> programs;  // innermost last
  InputQueue& currentInput();           // the queue that the next prompt reads from
  bool cancelRequested = false;         // cancels the prompt that is waiting
  bool inputEnded = false;              // there is no more input
  bool isClosing = false;               // the user is closing the program during a command

  // Options of the next prompt, from kvedInitGet
  int bits = 0;
  KeywordList keywords;
  enum { kNoText, kText, kOptionalText } asksForDrawing = kNoText;  // set by the functions in drawing_text.h

  // Result of the last prompt
  HostStatus status = RTNORM;
  std::optional<OdString> word;  // returned by kvedGetInput
  OdString typed;                // empty after a pick
  bool endedByUser = true, shiftHeld = false;
  bool wasLeftOpen = false;  // ended by Enter or Esc instead of an answer
  // The last input was from the mouse: nothing can be selected outside the frame of a model viewport.
  bool isPointing = false;
  UcsPoint cursor, lastPoint;
  std::optional<UcsPoint> rawCursor;  // actual mouse position, if an object snap has moved the cursor
  std::optional<OdGePoint3d> rawCursorUcs() const {
    return rawCursor ? std::optional<OdGePoint3d>(*rawCursor) : std::nullopt;
  }
  OdGePoint3d lastSegmentEnd;  // WCS; end and direction of the last segment, for polar tracking
  OdGeVector3d lastDirection;
  bool cursorReported = false;  // kvedGrRead has returned the position since the last prompt
  OsnapPointRef snap;
  Deferred deferred = Deferred::kNone;
  int snapOverride = 0;  // OSMODE bits for the next point; -1: no object snap

  // Commands
  std::vector<RunningCommand> running;
  OdString lastCommand;
  bool dialogRequested = false;
  std::optional<int> stepsBeforeMacro;  // set while a macro is running
  OdDbObjectIdArray erased;

  // Selections
  SelectionSet pickfirst, previous, current;
  std::vector<Grip> hotGrips;

  // Graphics on top of the drawing
  TransientGraphics transients;
  std::function<const OdDbEntity*()> preview;  // drag preview
  // WCS; rubber band from the base point to the cursor, or the selection window.
  std::function<OdGePoint3dArray()> rubberBand;
  PointQuestion* question = nullptr;   // state of the current prompt for a point; null if there is none
  const KeywordList* words = nullptr;  // keywords of the current prompt
  bool opensWindow = false;            // the rubber band is a selection window
  bool picksObjects = false;           // the prompt asks for objects: the cursor is a pick box
  bool takesAllObjects = false;        // the prompt accepts ALL

  struct KeptUcs {
    OdGeMatrix3d system;
    OdDbObjectId saved;  // null for an unnamed UCS
    int view = 0;        // OdDb::OrthographicView
  };
  std::vector<KeptUcs> ucsHistory[2];  // for the model and for sheets
  // By sheet: the last viewport in which the user worked in the model.
  std::map<OdDbObjectId, OdDbObjectId> lastViewports;

  std::map<OdDbObjectId, std::deque<ViewState>> previousViews;  // by viewport, most recent last

  // LISP
  int evaluating = 0;  // number of expressions being evaluated
  std::map<OdString, OdResBufList, LessNoCase> symbols;
  std::map<OdString, int, LessNoCase> functions;  // codes by which the module identifies its functions

  ReactorList<KvEdInputPointMonitor> monitors;
  ReactorList<KvEdInputContextReactor> inputReactors;
  ReactorList<KvEdSSGetFilter> selectionFilters;

  bool isBusy() const { return !running.empty() || !programs.empty() || evaluating; }
};

// Session of the current document. If no document is open, there is still a session without a drawing.
EditorSession& session();
