/*
 * Turns a typed modifier word into a point by asking for other points. The word selects a table
 * entry, whose function runs its own prompts; entries without a function are coordinate filters.
 * Those prompts can lead back here when a modifier is typed at them, so the nesting depth is
 * counted across calls. A prompt that ends without a point abandons the construction, and the
 * caller's point stays unchanged.
 */
#include "editor/constructed_point.h"

#include "core/translation.h"
#include "core/units.h"
#include "core/variables.h"
#include "editor/command_run.h"
#include "editor/coordinates.h"
#include "editor/kept_point.h"
#include "editor/point_tracking.h"
#include "editor/refusal.h"

namespace {

bool ask(const UcsPoint* base, const OdString& prompt, UcsPoint& point) {
  kvedInitGet(kNoEnter);
  return kvedGetPoint(base, prompt, point) == RTNORM;
}

bool fromBase(UcsPoint& point) {
  UcsPoint base;
  // The second answer is already the final point: kvedGetPoint gets the base, and nothing is added
  // to it here.
  return ask(nullptr, Text{0, L"\nBase point: "}, base) &&
         ask(&base, Text{0, L"\nOffset from it, such as @5,2 or @5<30: "}, point);
}

bool halfway(UcsPoint& point) {
  UcsPoint first, second;
  if (!ask(nullptr, Text{0, L"\nFirst point: "}, first) || !ask(nullptr, Text{0, L"\nSecond point: "}, second))
    return false;
  // From 0,0 and 10,4 this gives 5,2.
  point = first + (second - first) / 2;
  return true;
}

bool marked(UcsPoint& point) { return ask(nullptr, Text{0, L"\nTemporary tracking point: "}, point); }

bool byTracking(UcsPoint& point) {
  if (!ask(nullptr, Text{0, L"\nFirst tracking point: "}, point)) return false;
  // Set after the first point, which is therefore picked without ortho.
  const TemporaryVariable ortho(L"ORTHOMODE", 1);
  for (UcsPoint next;;) {
    const HostStatus status = kvedGetPoint(&point, Text{0, L"\nNext tracking point or press Enter to finish: "}, next);
    // Enter is allowed here, unlike in ask(), and succeeds with the last aligned point; another
    // status gives up the whole tracking.
    if (status != RTNORM) return status == RTNONE;
    point = alongAxes(point, next);
  }
}

// Limits the nesting of these prompts, since a script could nest them until the stack overflows.
struct Level {
  ~Level() { --count; }
  // Counts on construction, so the object must live until the prompts are done. Level 50 still
  // passes, 51 doesn't; the destructor also takes back a refused level.
  const bool isTooDeep = ++count > 50;
  static inline int count = 0;
};

// A point, or a single number for the only missing coordinate: ".xy 10,5 25".
bool askRest(const OdString& missing, UcsPoint& rest) {
  const OdString question = formatText(Text{0, L"\nSpecify point for %s: "}, missing);
  while (missing.size() == 1) {
    // kAnyText lets a plain number through as RTKWORD. The flags are set again for each repetition
    // of the prompt.
    kvedInitGet(kNoEnter | kAnyText);
    const HostStatus status = kvedGetPoint(nullptr, question, rest);
    if (status != RTKWORD) return status == RTNORM;
    if (double value = 0; distanceFromText(chosenKeyword(), value)) {
      // The number goes into all three coordinates, so byCoordinates can take the missing one
      // without knowing here which it is.
      rest = {value, value, value};
      return true;
    }
    refuseAnswer(Text{0, L"\nSpecify a point or a number."});
  }
  return ask(nullptr, question, rest);
}

// Point filters: `axes` is one or two of the letters X, Y, Z.
bool byCoordinates(std::wstring_view axes, UcsPoint& point) {
  UcsPoint first, rest;
  OdString missing;
  for (wchar_t axis : {L'X', L'Y', L'Z'}) {
    if (axes.find(axis) == axes.npos) missing += axis;
  }
  if (!ask(nullptr, Text{0, L" of "}, first) || !askRest(missing, rest)) return false;
  // With .XY, first 10,5,0 and the number 25, x and y come from first and z from rest: 10,5,25.
  auto taken = [&](wchar_t axis) -> OdGePoint3d { return axes.find(axis) != axes.npos ? first : rest; };
  point = {taken(L'X').x, taken(L'Y').y, taken(L'Z').z};
  return true;
}

constexpr struct PointWord {
  std::wstring_view word;
  bool (*ask)(UcsPoint&) = nullptr;  // null: point filters
  Constructed gives = Constructed::kPoint;
} pointWords[] = {{L"FROM", fromBase},
                  {L"M2P", halfway},
                  {L"MTP", halfway},
                  {L"TK", byTracking},
                  {L"TRACK", byTracking},
                  {L"TRACKING", byTracking},
                  {L"TT", marked, Constructed::kMark},
                  {L".X"},
                  {L".Y"},
                  {L".Z"},
                  {L".XY"},
                  {L".XZ"},
                  {L".YZ"}};

const PointWord* findPointWord(std::wstring_view typed) {
  const auto isMeant = [&](const PointWord& one) {
    // Skips one leading underscore, so _from matches FROM; the rest must match the whole word.
    return equalNoCase(typed.substr(typed.starts_with(L'_')), one.word);
  };
  const auto* known = std::ranges::find_if(pointWords, isMeant);
  return known == std::end(pointWords) ? nullptr : known;
}

}  // namespace

Constructed constructPoint(std::wstring_view word, OdGePoint3d& point) {
  const PointWord* known = findPointWord(word);
  if (!known) return Constructed::kNoSuchWord;
  // Counted only for known words, and before any prompt is shown.
  const Level level;
  if (level.isTooDeep) {
    showRefusal(Text{0, L"\nToo many nested point prompts."}, {});
    return Constructed::kGivenUp;
  }
  UcsPoint found;
  if (!(known->ask ? known->ask(found) : byCoordinates(known->word, found))) return Constructed::kGivenUp;
  point = found;
  return known->gives;
}
