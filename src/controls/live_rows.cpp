#include "controls/live_rows.h"

void LiveRows::clear() {
  rows_.clear();
  list_.RemoveAll();
}

void LiveRows::refresh() const {
  for (const auto& [id, value] : rows_) list_.SetValue(id, value());
}

void LiveRows::add(const OdString& name, const Value& value, const Put& put, const ValueChooser& chooser,
                   const OdString& tip) {
  PropertyRecord record{.name = name,
                        .value = value(),
                        .readOnly = !put,
                        .choices = chooser.choices,
                        .put = {},
                        .pick = chooser.pick,
                        .step = chooser.step,
                        .list = chooser.list,
                        .tip = tip};
  if (put) {
    record.put = [this, value, put](const OdString& typed) {
      const OdString before = value();
      put(typed);
      if (value() == before) return false;
      refresh();
      if (changed) changed();
      return true;
    };
  }
  rows_.emplace_back(list_.AddRecord(record), value);
}
