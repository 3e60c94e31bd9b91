/*
 * Runs the prompt of a jig, with preview and rubber band, until an answer is accepted. run() turns
 * each input into an event and sample() calls the jig's sampler, which asks for its value through
 * acquire(). acquire() answers according to the current event and also records what kind of value
 * is wanted, with its base point. rules() and the reading of the next answer depend on that
 * record, so a sample has to precede the first prompt. The outcome is left in the session.
 */
#include "editor/drag.h"

#include "core/scoped_value.h"
#include "core/translation.h"
#include "core/units.h"
#include "core/variables.h"
#include "editor/command_run.h"
#include "editor/coordinates.h"
#include "editor/input.h"
#include "editor/prompt.h"
#include "entities/entity.h"

// Drags can be nested: the previous drag of the jig and the preview of the session are kept for
// the destructor to put back. Results of the preceding prompt are cleared, so that callers can't
// mistake them for those of this one.
Drag::Drag(KvEdJig& jig, std::function<int()> sample, bool preview)
    : jig_(jig),
      sample_(std::move(sample)),
      preview_(preview),
      outer_(jig.drag_),
      session_(::session()),
      band_(
          session_, [this] { return rules(); },
          [this] {
            const bool shows = jig_.cursor_ == KvEdJig::kDefaultCursor || jig_.cursor_ == KvEdJig::kRubberBand;
            // No line is drawn without a base point, even though acquire() then measures from the
            // last point.
            if (!shows || !base_) return OdGePoint3dArray();
            return OdGePoint3dArray{kvdbUcs2Wcs(*base_), kvdbUcs2Wcs(underCursor(session_, rules()))};
          }) {
  jig_.drag_ = this;
  outerPreview_ = session_.preview;
  // DRAGMODE is read on each call, so changing it during the prompt takes effect at once.
  if (preview_) session_.preview = [this] { return shortVariable(L"DRAGMODE") ? jig_.entity() : nullptr; };
  userBreak = 0;
  session_.cursorReported = false;
  session_.typed.clear();
  session_.word.reset();
  session_.snapOverride = 0;
}
Drag::~Drag() {
  jig_.drag_ = outer_;
  session_.preview = std::move(outerPreview_);
}

int Drag::sample(Event event) {
  event_ = event;
  // Reset for each sample, since acquire() uses it to tell the first request of a sampler from
  // further ones.
  acquired_ = false;
  refused_ = nullptr;
  const int status = sample_();
  // The entity is updated only for a new, accepted value; after a refusal or kNoChange the last
  // preview stays.
  if (status == KvEdJig::kNormal && !refused_ && preview_) {
    jig_.update();
    ++changes;
  }
  return status;
}

// For a final answer, kNoChange means that it equals the last preview, as when clicking without
// moving. That still accepts the value, so it counts as kNormal.
int Drag::finish(Event event) {
  const int status = sample(event);
  return status == KvEdJig::kNoChange ? int(KvEdJig::kNormal) : status;
}

int Drag::run() {
  point_ = session_.cursor;
  sample(Event::kMove);  // shows the initial preview and determines what kind of value is wanted
  OdString shown = jig_.dispPrompt();
  for (;;) {
    const KeywordList words(jig_.keywordList());
    const ScopedValue<const KeywordList*> known(session_.words, &words);
    showPrompt(shown);
    // Text may contain spaces and then ends only with Enter, unless the jig lets any blank end it.
    const bool line = wanted_ == Wanted::kText && !(jig_.userInputControls() & KvEdJig::kAnyBlankEnds);
    Answer answer = nextAnswer(session_, line ? AnswerEnd::kLine : AnswerEnd::kBlank, true);
    if (answer.kind == Answer::kMove) {
      point_ = answer.point;
      isMouseMoved_ |= !answer.isStill;
      sample(Event::kMove);
      // An empty prompt keeps the text from being printed again after each movement.
      shown.clear();
      continue;
    }
    shown = jig_.dispPrompt();
    const std::optional<Event> event = eventOf(answer, shown);
    if (!event) continue;
    const int status = finish(*event);
    // Checked after finish(), because a refusal also has status kNoChange and would otherwise pass
    // as accepted.
    if (refused_) {
      shown = jig_.dispPrompt();
      showRefusal(refused_, shown);
      continue;
    }
    storeResult(status);
    return status;
  }
}

// Converts an answer to an event. Returns nullopt if the prompt must be repeated, with `shown` as its text.
std::optional<Drag::Event> Drag::eventOf(Answer& answer, OdString& shown) {
  const bool takesText = wanted_ == Wanted::kText;
  text_ = answer.text;
  if (answer.kind == Answer::kEscape) return Event::kEscape;
  if (answer.isEnter()) {
    // Where Enter isn't accepted, the prompt is simply repeated.
    const bool accepted = takesText || jig_.userInputControls() & KvEdJig::kAcceptEnter;
    return accepted ? std::optional(Event::kEnter) : std::nullopt;
  }
  // Wanted text is taken literally, so it is neither run as a command inside the prompt nor
  // evaluated.
  if (!takesText && (runInsidePrompt(session_, answer) || !evaluateAnswer(answer))) {
    showRefusal({}, shown);
    return {};
  }
  // Read again because evaluation may have replaced the text of the answer.
  text_ = answer.text;
  // Keywords are tried before points, so input that could be read as both is the keyword.
  keyword_ = KeywordList(jig_.keywordList()).match(text_, jig_.dispPrompt());
  if (keyword_ >= 0) return Event::kKeyword;
  if (takesText && answer.isText()) return Event::kText;
  switch (readPoint(session_, answer, rules(), jig_.dispPrompt(), shown, point_)) {
    case PointAnswer::kAskAgain:
      return {};
    case PointAnswer::kNoPoint:
      return Event::kText;
    case PointAnswer::kPoint:
      break;
  }
  // The jig sees the final point as a movement first, so its entity is up to date when the pick is
  // sampled. The pick itself may then report kNoChange, which finish() handles.
  sample(Event::kMove);  // update the preview to the final answer
  return Event::kPick;
}

void Drag::storeResult(int status) {
  session_.status = status == KvEdJig::kCancel ? RTCAN : RTNORM;
  session_.typed = text_;
  if (event_ == Event::kKeyword) session_.word = KeywordList(jig_.keywordList()).globalWord(keyword_);
  if (event_ == Event::kText) session_.word = text_;
  // This point becomes the base of later values that are requested without one.
  if (event_ == Event::kPick && !(jig_.userInputControls() & KvEdJig::kKeepLastPoint)) session_.lastPoint = point_;
  constexpr int withHeights = KvEdJig::kAccept3dPoints | KvEdJig::kBaseElevation;
  // Both flags are required, hence the comparison with the whole mask; a plain test would be true
  // with either of them.
  const bool mayRise = (jig_.userInputControls() & withHeights) == withHeights && session_.snap.snap != Snap::kNone;
  if (event_ == Event::kPick && base_ && mayRise) noteHeightDifference(*base_, point_);
  if (event_ == Event::kPick) notifyInputEnded(session_, RTNORM, point_, {});
  if (event_ == Event::kKeyword || event_ == Event::kText) notifyInputEnded(session_, RTKWORD, point_, text_);
}

PointRules Drag::rules() const {
  const int controls = jig_.userInputControls();
  PointRules rules;
  rules.base = base_;
  rules.ortho = controls & KvEdJig::kFollowOrtho;
  rules.limits = !(controls & KvEdJig::kNoLimitsCheck);
  rules.orthoInZ = !(controls & KvEdJig::kNoOrthoInZ);
  // Distances and angles are always measured level with the base; points only if the jig asks for
  // it.
  rules.isLevel = controls & KvEdJig::kBaseElevation || wanted_ != Wanted::kPoint;
  rules.distances = wanted_ == Wanted::kPoint;
  if (wanted_ == Wanted::kDistance) rules.gives = PointRules::kDistance;
  rules.given = given_;
  if (wanted_ == Wanted::kAngle) rules.gives = PointRules::kAngle;
  return rules;
}

Drag::Value Drag::refuse(Value value, const wchar_t* reason) {
  // While the cursor moves, an unsuitable value is only ignored. Keeping the reason is reserved
  // for a final answer, where run() shows it and asks again.
  if (event_ != Event::kMove) refused_ = reason;
  value.status = KvEdJig::kNoChange;
  return value;
}

Drag::Value Drag::acquire(Wanted wanted, const OdGePoint3d* baseWcs) {
  const int controls = jig_.userInputControls();
  const bool first = !std::exchange(acquired_, true);
  Value value;
  value.text = event_ == Event::kMove ? OdString() : text_;
  value.status = KvEdJig::kNormal;
  // Returns before wanted_ and base_ change, so the prompt goes on asking for the first value.
  if (wanted == Wanted::kText && !first) return value;  // in addition to another value: returns the text typed for that
  wanted_ = wanted;
  base_.reset();
  given_.reset();
  if (baseWcs) base_.emplace() = kvdbWcs2Ucs(*baseWcs);
  value.base = base_ ? *base_ : session_.lastPoint;
  switch (event_) {
    case Event::kEscape:
      value.status = KvEdJig::kCancel;
      return value;
    case Event::kEnter:
      if (controls & KvEdJig::kAcceptEnter) value.status = KvEdJig::kNull;
      return value;
    case Event::kKeyword:
      // Keyword indices start at 0, so the first keyword gives status 1.
      value.status = keyword_ + 1;
      return value;
    case Event::kMove:
    case Event::kPick:
      break;
    case Event::kText: {
      if (wanted == Wanted::kText) return value;
      // A typed number is kept in value.number and passes the checks below like a picked one. For
      // a wanted point there is no number to read, so the text is refused or returned as kOther.
      value.typedNumber = wanted == Wanted::kDistance ? distanceFromText(text_, value.number)
                          : wanted == Wanted::kAngle  ? kvdbRawAngToF(text_, -1, value.number) == RTNORM
                                                      : false;
      if (!value.typedNumber) {
        if (!(controls & KvEdJig::kAcceptOtherText)) {
          return refuse(value, wanted == Wanted::kDistance ? Text{0, L"\nA distance is required: a number or a point."}
                               : wanted == Wanted::kAngle  ? Text{0, L"\nAn angle is required: a number or a point."}
                                                           : Text{0, L"\nA point is required."});
        }
        value.status = KvEdJig::kOther;
        return value;
      }
    }
  }
  // Movement and clicks yield no text, so there is nothing to update.
  if (wanted == Wanted::kText) {
    value.status = KvEdJig::kNoChange;
    return value;
  }
  value.point = event_ == Event::kMove ? underCursor(session_, rules()) : point_;
  if (!(controls & KvEdJig::kAccept3dPoints)) {
    // Without 3D points the height under the cursor is dropped. For a distance from a base at Z 5,
    // a snap at Z 12 is measured at Z 5, since rules() is level for distances.
    value.point.z = rules().isLevel ? value.base.z : realVariable(L"ELEVATION");
  }
  // A typed number takes precedence over the cursor. A measured one is also kept in given_, from
  // where rules() passes it on.
  if (!value.typedNumber && wanted == Wanted::kDistance)
    given_ = value.number = jig_.pickedDistance(kvdbUcs2Wcs(value.base), kvdbUcs2Wcs(value.point));
  // The angle is measured in the XY plane of the UCS: from (0,0) to (1,1), pickedAngle receives
  // pi/4.
  if (!value.typedNumber && wanted == Wanted::kAngle)
    given_ = value.number = jig_.pickedAngle((value.point - value.base).convert2d().angle());
  if (wanted != Wanted::kDistance) return value;
  // Only distances are checked for zero and negative values, whether typed or picked.
  const wchar_t* reason =
      reasonAgainst(value.number, controls & KvEdJig::kNoZeroAccepted, controls & KvEdJig::kNoNegativeAccepted);
  return reason ? refuse(value, reason) : value;
}
