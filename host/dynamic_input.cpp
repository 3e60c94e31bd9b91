#include "dynamic_input.h"

#include "core/scoped_value.h"
#include "core/units.h"
#include "core/variables.h"
#include "editor/keywords.h"
#include "editor/point_tracking.h"
#include "editor/session.h"
#include "editor/typed_point.h"
#include "screen_tip.h"
#include "windows/controls.h"
#include "windows/main_window.h"

namespace {

enum DynamicMode { kPointerInput = 1, kDimensionInput = 2 };
enum Option { kStaysInPlace = 1, kWithoutEnter = 2 };  // bits of DYNOPTION
enum ShownWhen { kWhenTyping, kWhenAsked, kAlways };   // values of DYNPIVIS

int dynamicMode() { return std::max(int(shortVariable(L"DYNMODE")), 0); }

// The typed text, such as "@10,20", split at its separator.
struct Typed {
  explicit Typed(const CEdit& line);
  OdString text, parts[2];
  wchar_t prefix = 0, separator = 0;
  int from = 0, to = 0;  // selected range
  int starts[2] = {};
  bool isValue = true;  // false if the fields can't show it: a word or a point with a Z coordinate

  int active() const { return separator && to >= starts[1]; }
};

bool mayBeNumber(std::wstring_view part) {
  constexpr std::wstring_view beginnings = L"0123456789.-+";
  return part.empty() || beginnings.find(part[0]) != beginnings.npos;
}

Typed::Typed(const CEdit& line) : text(line.GetWindowText()) {
  line.GetSel(from, to);
  constexpr std::wstring_view prefixes = L"@#*";
  if (!text.empty() && prefixes.find(text[0]) != prefixes.npos) prefix = text[0];
  starts[0] = prefix != 0;
  const size_t at = text.find_first_of(L",<");
  parts[0] = text.substr(size_t(starts[0]), at == text.npos ? at : at - size_t(starts[0]));
  if (at != text.npos) {
    separator = text[at];
    starts[1] = int(at) + 1;
    parts[1] = text.substr(at + 1);
  }
  isValue = mayBeNumber(parts[0]) && mayBeNumber(parts[1]) && parts[1].find_first_of(L",<") == text.npos;
}

bool isPlainNumber(const Typed& typed) { return typed.isValue && !typed.separator && !typed.prefix; }

// The active prompt if it asks for a point, else null.
PointQuestion* question() {
  const EditorSession& current = session();
  return current.opensWindow ? nullptr : current.question;
}

// The end of a line or arc that is being dragged by its grip.
std::optional<StretchedEnd> endAsked(const Typed& typed) {
  const PointQuestion* asked = question();
  const bool isDragged = asked && asked->rules().base;  // otherwise the prompt asks for another base point
  return isDragged && dynamicMode() & kDimensionInput && isPlainNumber(typed) ? stretchedEnd() : std::nullopt;
}

// Meaning of the two parts: relative or absolute, polar or Cartesian.
struct Form {
  Form(const PointRules& rules, const Typed& typed) {
    const bool isMeasured = dynamicMode() & kDimensionInput, isCorner = !rules.ortho;
    isRelative = rules.base && (isMeasured || !shortVariable(L"DYNPICOORDS"));
    isPolar = rules.base && !isCorner && (isMeasured || !shortVariable(L"DYNPIFORMAT"));
    if (typed.prefix) isRelative = typed.prefix == L'@';
    if (typed.separator) isPolar = typed.separator == L'<';
    if (isRelative && rules.base) origin = *rules.base;
  }
  bool isRelative, isPolar;
  OdGePoint3d origin;
};

using Field = ScreenTip::Field;

std::vector<Field> wordField(const Typed& typed) {
  if (typed.text.empty()) return {};
  return {{typed.text, true, typed.from != typed.to}};
}

std::vector<Field> fieldsNow(const Typed& typed, size_t gripField, const std::optional<GripAnswers>& answers) {
  const EditorSession& current = session();
  const PointQuestion* asked = question();
  const auto end = endAsked(typed);
  if (end) {
    std::vector<Field> fields;
    for (const GripField& one : gripFields(*end)) {
      const bool isAnswered = answers && answers->areFor(*end) && !(*answers)[one.kind].empty();
      fields.push_back({isAnswered ? (*answers)[one.kind] : one.text});
    }
    if (fields.empty()) return wordField(typed);
    Field& active = fields[gripField % fields.size()];
    active.isActive = true;
    active.isSelected = typed.from != typed.to;
    if (!typed.text.empty()) active.text = typed.text;
    return fields;
  }
  if (!typed.isValue || (!asked && !typed.text.empty())) return wordField(typed);
  const bool isPointer = dynamicMode() & kPointerInput;
  const PointRules rules = asked ? asked->rules() : PointRules();
  const bool isFirst = !rules.base;
  if (!asked && !(isPointer && !current.isBusy() && shortVariable(L"DYNPIVIS") == kAlways)) return {};
  if (isFirst && asked && typed.text.empty() && (!isPointer || shortVariable(L"DYNPIVIS") == kWhenTyping)) return {};

  const OdGePoint3d at = asked ? underCursor(current, rules) : OdGePoint3d(current.cursor);
  const Form form(rules, typed);
  const OdGeVector2d offset = (at - form.origin).convert2d();
  const auto field = [&](int part, const OdString& shown) {
    const bool isActive = typed.active() == part;
    return Field{typed.parts[part].empty() ? shown : typed.parts[part], isActive, isActive && typed.from != typed.to};
  };
  const bool givesAngle = rules.gives == PointRules::kAngle, givesDistance = rules.gives == PointRules::kDistance;
  const OdString length = kvdbRToS(givesDistance && rules.given ? std::abs(*rules.given) : offset.length());
  const OdString angle = kvdbAngToS(givesAngle && rules.given ? *rules.given : offset.angle());
  if (rules.gives != PointRules::kPoint) {
    if (isFirst) return wordField(typed);
    return {field(0, givesAngle ? angle : length)};
  }
  if (form.isPolar) return {field(0, length), field(1, angle)};
  // A single number is a distance towards the cursor.
  if (!isFirst && !typed.text.empty() && isPlainNumber(typed)) return wordField(typed);
  return {field(0, kvdbRToS(offset.x)), field(1, kvdbRToS(offset.y))};
}

// "Specify next point or [Close/Undo]: " becomes "Specify next point": the command line shows the options.
OdString withoutOptions(OdString prompt) {
  prompt.replace(L"\n", L" ");
  OdString question = prompt;
  if (const auto options = shownOptions(prompt); !options.empty()) {
    const size_t from = prompt.rfind(L'[', size_t(options.front().data() - prompt.data()));
    const size_t to = prompt.find(L']', size_t(options.back().data() + options.back().size() - prompt.data()));
    question = OdString(prompt.substr(0, from)).trimRight();
    for (const std::wstring_view joint : {L" or", L"或者", L"或"})
      if (question.ends_with(joint)) question.resize(question.size() - joint.size());
    question.trimRight(L",，:") += prompt.substr(to + 1);
  }
  return question.trim(L" :");
}

OdString exactly(const OdGePoint3d& point) { return formatText(L"#%.17g,%.17g,%.17g", point.x, point.y, point.z); }

// Stores the value of one part. Returns false if it can't be read.
bool fill(PointQuestion::Fields& fields, const Typed& typed, const PointRules& rules, int part) {
  if (!typed.isValue || !typed.separator || rules.gives != PointRules::kPoint) return true;
  const Form form(rules, typed);
  const OdString& text = typed.parts[part];
  double value;
  if (text.empty()) return true;
  if (form.isPolar && part ? kvdbAngToF(text, -1, value) != RTNORM : !distanceFromText(text, value)) return false;
  if (form.isPolar && form.isRelative) (part ? fields.angle : fields.length) = value;
  if (!form.isPolar) (part ? fields.y : fields.x) = value + (part ? form.origin.y : form.origin.x);
  return true;
}

}  // namespace

bool DynamicInput::isOn() { return dynamicMode() > 0; }

void DynamicInput::draw(Pixels& screen, CPoint mouse, const OdString& asked) const {
  const EditorSession& current = session();
  if (!isOn() || mouse.x < 0 || current.asksForDrawing) return;
  const std::vector<Field> fields = fieldsNow(Typed(line_), gripField_, gripAnswers_);
  const bool hasPrompt = shortVariable(L"DYNPROMPT") == 1 && !current.running.empty();
  ScreenTip tip(screen), prompt(screen);
  const bool staysInPlace = shortVariable(L"DYNOPTION") & kStaysInPlace;
  if (hasPrompt) (staysInPlace ? prompt : tip).add(withoutOptions(asked), shortVariable(L"DYNWIDTH"));
  tip.add(fields);
  tip.showAt(mouse);
  prompt.showAtEdge();
}

bool DynamicInput::goToOtherField() {
  const PointQuestion* asked = question();
  const Typed typed(line_);
  if (!isOn() || !asked || !typed.isValue || asked->rules().gives != PointRules::kPoint) return false;
  const auto end = endAsked(typed);
  if (end) {
    const std::vector<GripField> fields = gripFields(*end);
    if (fields.empty()) return true;
    if (!gripAnswers_ || !gripAnswers_->areFor(*end)) gripAnswers_.emplace(*end);
    if (!typed.text.empty()) gripAnswers_->set(fields[gripField_ % fields.size()].kind, typed.text);
    const GripField::Kind next = fields[++gripField_ % fields.size()].kind;
    const OdString text = (*gripAnswers_)[next];
    if (!text.empty()) gripAnswers_->set(next, L"");
    line_.SetWindowText(text);
    line_.SetSel(0, -1);
    drawingView()->Invalidate();
    return true;
  }
  isByTab_ = true;
  if (!typed.separator) {
    line_.SetSel(-1, 0);
    line_.SetSel(typed.text.getLength(), -1);
    line_.ReplaceSel(Form(asked->rules(), typed).isPolar ? L"<" : L",", true);
  } else if (typed.active()) {
    line_.SetSel(typed.starts[0], typed.starts[1] - 1);
  } else {
    line_.SetSel(typed.starts[1], -1);
  }
  changed();
  return true;
}

bool DynamicInput::joinsFields(int key) const {
  const Typed typed(line_);
  const int behind = key == VK_BACK ? typed.starts[1] : key == VK_DELETE ? typed.starts[1] - 1 : -1;
  return isOn() && isByTab_ && typed.separator && typed.from == typed.to && typed.to == behind;
}

bool DynamicInput::changed() {
  PointQuestion* asked = question();
  const Typed typed(line_);
  if (typed.text.empty()) isByTab_ = false;
  if (!stretchedEnd()) forgetFields();
  if (!asked) return false;
  PointQuestion::Fields fields;
  for (int part : {0, 1})
    if (isOn()) fill(fields, typed, asked->rules(), part);
  return std::exchange(asked->fields, fields) != fields;
}

DynamicInput::Answer DynamicInput::answer() const {
  const PointQuestion* asked = question();
  const Typed typed(line_);
  Answer answer{typed.text, typed.text};
  const auto end = endAsked(typed);
  if (end) {
    GripAnswers all = gripAnswers_ && gripAnswers_->areFor(*end) ? *gripAnswers_ : GripAnswers(*end);
    const std::vector<GripField> fields = gripFields(*end);
    if (!typed.text.empty() && !fields.empty()) all.set(fields[gripField_ % fields.size()].kind, typed.text);
    if (const auto place = all.any() ? all.placeFor(*end) : std::nullopt) answer.meant = exactly(*place);
    return answer;
  }
  if (!isOn() || !asked || !typed.separator) return answer;
  const PointRules rules = asked->rules();
  if (rules.gives != PointRules::kPoint) return answer;
  if (OdGePoint3d point; pointFromText(typed.text, {}, point)) {
    if (rules.base && !typed.prefix && Form(rules, typed).isRelative) answer.shown = answer.meant = L"@" + typed.text;
  } else if (typed.isValue && isByTab_) {
    PointQuestion::Fields fields;
    for (int part : {0, 1})
      if (!fill(fields, typed, rules, part)) return answer;  // which the prompt rejects
    const ScopedValue whole(session().question->fields, fields);
    const OdGePoint3d point = underCursor(session(), rules);
    answer.meant = exactly(point);
  }
  return answer;
}

bool DynamicInput::takeClick() {
  const PointQuestion* asked = question();
  const Typed typed(line_);
  if (!isOn() || !isPlainNumber(typed)) return false;
  if (typed.text.empty()) return !answer().meant.empty();
  if (!asked) return session().words && !session().picksObjects;  // a click alone is no answer to the prompt
  const PointRules rules = asked->rules();
  if (rules.gives != PointRules::kPoint) return true;
  const bool isCorner = rules.base && !rules.ortho;  // otherwise the number is a distance towards the cursor
  if (isCorner && !Form(rules, typed).isPolar) goToOtherField();
  return rules.base.has_value();
}

bool DynamicInput::isOption() const {
  const KeywordList* words = session().words;
  const OdString typed = line_.GetWindowText();
  return isOn() && shortVariable(L"DYNOPTION") & kWithoutEnter && words && words->isSettledBy(typed);
}
