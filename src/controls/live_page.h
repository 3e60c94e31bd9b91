// Base class of tab pages whose changes apply immediately. Each control is bound in the constructor with functions that
// read and write its value. After every change, all controls are refreshed, so dependent values stay consistent.
//
//   number(kOffset, kOffsetSpin, {kDistance, 0}, {[this] { return style.offset; }, [this](double v) { … }});
//   check(kVisible, {…}), list(kPrecision, [this] { return precisions(style.unit); }, {…});
#pragma once
#include <limits>
#include <map>

#include "core/color.h"
#include "database/id.h"
#include "windows/tab_dialog.h"

class LivePage : public CKvUiTabChildDialog {
 public:
  using CKvUiTabChildDialog::CKvUiTabChildDialog;
  bool OnTabChanging() override { return !goToWrongEdit(); }
  void OnTabActivation(bool shown) override {
    if (shown) showAll();
  }
  bool ExchangeData(bool saving) override {
    return !(saving && goToWrongEdit()) && CKvUiTabChildDialog::ExchangeData(saving);
  }

 protected:
  template <class T>
  struct Access {
    std::function<T()> get;
    std::function<void(const T&)> set;
  };
  // Factors are always shown as decimals. A direction is relative to ANGBASE, an angle is not.
  enum NumberKind { kDistance, kFactor, kAngle, kDirection, kCount };
  struct Numbers {
    NumberKind kind;
    double least = std::numeric_limits<double>::lowest(), most = std::numeric_limits<double>::max();
    bool contains(double value) const { return value >= least && value <= most; }
    bool read(const OdString& text, double& value) const;
    OdString show(double value) const;  // with all significant decimals
  };
  static constexpr double aboveZero = std::numeric_limits<double>::min();
  struct Entry {
    OdString text;
    int value;
    bool operator==(const Entry&) const = default;
  };

  void number(int edit, int spin, const Numbers& numbers, const Access<double>& value);  // spin 0: no spin buttons
  void text(int edit, const Access<OdString>& value, const OdString& forbidden = {});
  void check(int box, const Access<bool>& value);
  void radio(const std::vector<int>& buttons, const Access<int>& value);  // -1: none selected
  void list(int box, const std::function<std::vector<Entry>()>& entries, const Access<int>& value);
  void color(int box, const Access<OdCmColor>& value);
  void linetype(int box, const Access<OdDbObjectId>& value);  // null: ByBlock
  void lineweight(int box, const Access<int>& value, bool withDefault = true);
  // Binds another kind of combo box. `select` selects a value in it, `selected` returns the selected one.
  template <class Box, class T>
  Box& listOf(int box, const Access<T>& value, void (*select)(Box&, const T&), T (*selected)(const Box&)) {
    Box& object = this->object<Box>(box);
    on(CBN_SELCHANGE, box,
       [this, box, value, selected, &object] { change(box, [&] { value.set(selected(object)); }); });
    rows_.push_back({box, [value, select, &object] { select(object, value.get()); }, {}});
    return object;
  }
  template <class T>
  T& object(int id) {
    objects_.emplace_back(id, std::make_unique<T>());
    return static_cast<T&>(*objects_.back().second);
  }

  void showAll() { showAllBut(0); }
  virtual void allShown() {}               // called after a refresh: enable or disable controls, update other displays
  virtual void showError(int /*edit*/) {}  // show why the value of an edit is invalid
  virtual void typedIn(int /*edit*/) {}    // called after Enter in an edit, or when it has lost the focus

  BOOL OnInitDialog() override;
  BOOL PreTranslateMessage(MSG* message) override;
  void DoDataExchange(CDataExchange& dx) override;

 private:
  struct Row {
    int id;
    std::function<void()> show;
    std::function<bool()> isWrong;  // only for edits
    bool isNumber = false;
  };
  void change(int id, const std::function<void()>& write);
  void addEdit(int id, std::function<OdString()> shown, std::function<bool()> isWrong);
  void showAllBut(int id);
  bool staysIn(int edit) const;
  bool goToWrongEdit();

  std::vector<Row> rows_;
  std::map<int, OdString> accepted_;  // last valid texts of the edits
  std::vector<std::pair<int, std::unique_ptr<CWnd>>> objects_;
  bool isShowing_ = false;
};
