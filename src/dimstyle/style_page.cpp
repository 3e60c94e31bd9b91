#include "dimstyle/style_page.h"

#include "core/units.h"
#include "dimstyle/sample.h"
#include "entities/entity.h"

std::function<std::vector<LivePage::Entry>()> StylePage::named(std::initializer_list<Text> texts, int first) {
  std::vector<Entry> entries;
  for (const Text& text : texts) entries.push_back({text, first + int(entries.size())});
  return [entries] { return entries; };
}

std::vector<LivePage::Entry> StylePage::precisions(int unit) {
  std::vector<Entry> entries;
  for (int places = 0; places <= 8; ++places) {
    const bool isFraction = unit == kArchitectural || unit == kFractional;
    const OdString feet = unit == kEngineering || unit == kArchitectural ? L"0'-0" : L"0";
    OdString text = feet;
    if (places && isFraction) text += formatText(L" 1/%d", 1 << places);
    if (places && !isFraction) text += L"." + OdString(size_t(places), L'0');
    if (unit == kScientific) text += L"E+01";
    if (feet.getLength() > 1) text += L"\"";
    entries.push_back({text, places});
  }
  return entries;
}

int StylePage::linearUnit(int alternateUnit) {
  constexpr int units[] = {kScientific, kDecimal,       kEngineering, kArchitectural,
                           kFractional, kArchitectural, kFractional};
  return alternateUnit >= 1 && alternateUnit <= 7 ? units[alternateUnit - 1] : kWindowsDesktop;
}

std::vector<LivePage::Entry> StylePage::angularPrecisions(int unit) {
  std::vector<Entry> entries;
  constexpr int minutes = 1;
  constexpr const wchar_t* withMinutes[] = {L"0d",           L"0d00'",         L"0d00'",
                                            L"0d00'00\"",    L"0d00'00\"",     L"0d00'00.0\"",
                                            L"0d00'00.00\"", L"0d00'00.000\"", L"0d00'00.0000\""};
  for (int places = 0; places <= 8; ++places) {
    entries.push_back({unit == minutes ? OdString(withMinutes[places]) : angleText(0, {unit, places}), places});
  }
  return entries;
}

void StylePage::affixes(Dim which, const OdString& mark, int prefixEdit, int suffixEdit) {
  static const OdString newLine = L"\\X";  // separates the text above and below the dimension line
  struct Parts {
    OdString before, after, end;
  };
  struct Written {
    OdString value;
    Parts parts;
  };
  const Access<OdString> variable = words(which);
  // Remembers the parts, as they can't always be parsed back while a suffix is being typed.
  const auto written = std::make_shared<Written>();
  const auto parts = [=] {
    if (variable.get() == written->value) return written->parts;
    Parts parts{{}, variable.get(), {}};
    if (equalNoCase(parts.after.right(2), newLine)) {
      parts.end = parts.after.right(2);
      parts.after = parts.after.left(parts.after.getLength() - 2);
    }
    const int at = parts.after.indexOf(mark);
    if (at < 0) return parts;
    parts.before = parts.after.left(at);
    parts.after = parts.after.mid(at + mark.getLength());
    return parts;
  };
  const auto write = [=](const Parts& p) {
    variable.set((p.before.empty() ? L"" : p.before + mark) + p.after + p.end);
    *written = {variable.get(), p};
  };
  text(prefixEdit,
       {[=] { return parts().before; },
        [=](const OdString& before) {
          write({before, parts().after, parts().end});
        }},
       mark);
  text(suffixEdit,
       {[=] { return parts().after; },
        [=](const OdString& after) {
          write({parts().before, after, parts().end});
        }},
       mark);
  on(EN_KILLFOCUS, suffixEdit, [=, this] {  // the position of alternate units is set on their page
    const OdString typed = GetDlgItemText(suffixEdit);
    if (equalNoCase(typed.right(2), newLine)) SetDlgItemText(suffixEdit, typed.left(typed.getLength() - 2));
  });
}

void StylePage::zeros(Dim which, const ZeroBoxes& boxes) {
  enum { kLeading = 4, kTrailing = 8 };
  const Access<int> variable = whole(which);
  const auto flagBox = [&](int box, int flag) {
    check(box, {[=] { return (variable.get() & flag) != 0; },
                [=](bool on) { variable.set(on ? variable.get() | flag : variable.get() & ~flag); }});
  };
  flagBox(boxes.leading, kLeading);
  flagBox(boxes.trailing, kTrailing);
  // The lowest two bits: 0 suppresses zero feet and inches, 1 neither, 2 zero inches, 3 zero feet.
  const auto hidesFeet = [=] { return (variable.get() & 3) == 0 || (variable.get() & 3) == 3; };
  const auto hidesInches = [=] { return (variable.get() & 3) == 0 || (variable.get() & 3) == 2; };
  const auto write = [=](bool feet, bool inches) {
    variable.set((variable.get() & ~3) | (feet ? inches ? 0 : 3 : inches ? 2 : 1));
  };
  check(boxes.feet, {hidesFeet, [=](bool on) { write(on, hidesInches()); }});
  check(boxes.inches, {hidesInches, [=](bool on) { write(hidesFeet(), on); }});
}

void StylePage::enableZeros(const ZeroBoxes& boxes, int unit, bool on) const {
  enable({boxes.leading, boxes.trailing}, on && unit != kArchitectural);
  enable({boxes.feet, boxes.inches}, on && (unit == kEngineering || unit == kArchitectural));
}

void StylePage::unused(std::initializer_list<DimStyleUse> uses, std::initializer_list<int> ids) {
  if (std::ranges::find(uses, use_) != uses.end()) unused_.insert(unused_.end(), ids);
}

void StylePage::enable(std::initializer_list<int> ids, bool on) const {
  for (int id : ids) EnableItems({id}, on && std::ranges::find(unused_, id) == unused_.end());
}

void StylePage::allShown() {
  enableControls();
  for (int id : unused_) EnableItems({id}, false);
  preview_.setEntity(dimStyleSample(style_));
}
