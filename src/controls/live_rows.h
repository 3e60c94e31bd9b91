// Rows of a property list that read their values anew after each change: a value may change others.
#pragma once
#include "windows/property_tree.h"

struct WayToChoose {
  std::vector<OdString> choices{};
  std::function<bool(OdString& value)> pick{};
  std::function<OdString(const OdString& value, int by)> step{};
  std::function<std::unique_ptr<CKvUiMRUComboBox>()> list{};  // with pictures, instead of the choices
};

class LiveRows {
 public:
  std::function<void()> changed;  // the user gave a new value; the rows may be replaced now

  explicit LiveRows(CPropTree& list) : list_(list) {}
  void clear();
  void refresh() const;

 protected:
  using Value = std::function<OdString()>;
  using Put = std::function<void(const OdString& typed)>;  // what it refuses it leaves as it was
  void heading(const OdString& text) const { list_.AddCategory(text); }
  void add(const OdString& name, const Value& value, const Put& put = {}, const WayToChoose& way = {},
           const OdString& tip = {});

 private:
  CPropTree& list_;
  std::vector<std::pair<int, Value>> rows_;
};
