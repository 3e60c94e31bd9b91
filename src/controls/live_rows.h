// Rows of a property grid that are refreshed after every change, since one value can affect others.
#pragma once
#include "windows/property_tree.h"

struct ValueChooser {
  std::vector<OdString> choices{};
  std::function<bool(OdString& value)> pick{};
  std::function<OdString(const OdString& value, int by)> step{};
  std::function<std::unique_ptr<CKvUiMRUComboBox>()> list{};  // creates a combo box with pictures, instead of `choices`
};

class LiveRows {
 public:
  std::function<void()> changed;  // called after the user has changed a value; may rebuild the rows

  explicit LiveRows(CPropTree& list) : list_(list) {}
  void clear();
  void refresh() const;

 protected:
  using Value = std::function<OdString()>;
  using Put = std::function<void(const OdString& typed)>;  // ignores invalid input
  void heading(const OdString& text) const { list_.AddCategory(text); }
  void add(const OdString& name, const Value& value, const Put& put = {}, const ValueChooser& chooser = {},
           const OdString& tip = {});

 private:
  CPropTree& list_;
  std::vector<std::pair<int, Value>> rows_;
};
