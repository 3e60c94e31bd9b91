#include "leader/qleader_settings.h"

#include "database/database.h"
#include "database/dictionary.h"
#include "editor/document.h"

static constexpr wchar_t entryName[] = L"AcadDim";

namespace {

// Integer settings by DXF group code, with their valid range.
struct Number {
  int group, least, most;
  int (*get)(const QleaderSettings&);
  void (*set)(QleaderSettings&, int);
};
#define NUMBER(group, least, most, field)                                         \
  {                                                                               \
    group, least, most, [](const QleaderSettings& s) { return int(s.field); },    \
        [](QleaderSettings& s, int value) { s.field = decltype(s.field)(value); } \
  }
constexpr Number numbers[] = {
    NUMBER(60, 0, 4, annotation),
    NUMBER(61, 0, 2, reuse),
    NUMBER(62, 0, 4, attachmentOnRight),
    NUMBER(63, 0, 4, attachmentOnLeft),
    NUMBER(64, 0, 1, underlinesBottomLine),
    NUMBER(65, 0, 1, lineType),
    NUMBER(66, 0, 1, hasNoPointLimit),
    NUMBER(67, QleaderSettings::fewestPoints, QleaderSettings::mostPoints, pointLimit),
    NUMBER(68, 0, 1, asksWidth),
    NUMBER(69, 0, 1, isLeftJustified),
    NUMBER(70, 0, 5, firstAngle),
    NUMBER(71, 0, 5, secondAngle),
    NUMBER(72, 0, 1, hasFrame),
    NUMBER(170, 0, 2, lastPage),
};
#undef NUMBER

}  // namespace

void readQleaderSettings(QleaderSettings& settings) {
  if (!curDatabase()) return;
  const auto record = curDatabase()->getNamedObjectsDictionary()->getAt<OdDbXrecord>(entryName, OdDb::kForRead);
  if (!record) return;
  for (const OdResBuf& item : record->rbChain()) {
    if (item.type == 3) settings.arrowhead = item.text();
    if (item.type == 40) settings.textWidth = std::max(item.real(), 0.0);
    if (item.type == 340) settings.reused.setFromOldId(item.name().word[0]);
    for (const Number& number : numbers) {
      if (number.group == item.type)
        number.set(settings, int(std::clamp<int64_t>(item.integer(), number.least, number.most)));
    }
  }
  if (!settings.reused.isResident()) {
    settings.reused = {};
    if (settings.reuse == QleaderSettings::kReuseCurrent) settings.reuse = QleaderSettings::kNoReuse;
  }
}

void writeQleaderSettings(const QleaderSettings& settings) {
  if (!curDatabase()) return;
  OdResBufList data{{90, 990106}, {3, settings.arrowhead}};
  for (const Number& number : numbers) {
    if (number.group == 170) data.emplace_back(40, settings.textWidth);
    data.emplace_back(number.group, number.get(settings));
  }
  data.emplace_back(340, ads_name{{settings.reused.asOldId(), 0}});
  const auto dictionary = curDatabase()->getNamedObjectsDictionary(OdDb::kForWrite);
  if (!dictionary) return;
  if (auto old = dictionary->getAt<OdDbXrecord>(entryName, OdDb::kForWrite)) {
    if (old->rbChain() != data) old->setFromRbChain(data);
    return;
  }
  dictionary->setAt(entryName, std::make_unique<OdDbXrecord>())->setFromRbChain(data);
}
