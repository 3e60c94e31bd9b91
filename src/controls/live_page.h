// A page whose controls work at once on what it shows. Each is told in one row of the constructor: its number and how
// its value is read and written. After every change all of them show what counts now, so nothing has to be kept in
// step.
//
//   number(kOffset, kOffsetSpin, {kDistance, 0}, {[this] { return style.offset; }, [this](double v) { style.offset = v;
//   }}); check(kVisible, {…}), list(kPrecision, [this] { return precisions(style.unit); }, {…});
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
  // A factor is decimal in every drawing; a direction counts from ANGBASE, an angle doesn't.
  enum NumberKind { kDistance, kFactor, kAngle, kDirection, kCount };
  struct Numbers {
    NumberKind kind;
    double least = std::numeric_limits<double>::lowest(), most = std::numeric_limits<double>::max();
    bool contains(double value) const { return value >= least && value <= most; }
    bool read(const OdString& text, double& value) const;
    OdString show(double value) const;  // as exactly as it is
  };
  static constexpr double aboveZero = std::numeric_limits<double>::min();
  struct Entry {
    OdString text;
    int value;
    bool operator==(const Entry&) const = default;
  };

  void number(int edit, int spin, const Numbers& numbers, const Access<double>& value);  // spin 0: none
  void text(int edit, const Access<OdString>& value, const OdString& forbidden = {});
  void check(int box, const Access<bool>& value);
  void radio(const std::vector<int>& buttons, const Access<int>& value);  // -1: none of them
  void list(int box, const std::function<std::vector<Entry>()>& entries, const Access<int>& value);
  void color(int box, const Access<OdCmColor>& value);
  void linetype(int box, const Access<OdDbObjectId>& value);  // null: ByBlock
  void lineweight(int box, const Access<int>& value, bool withDefault = true);
  // Any other list: an object of its own, what selects a value in it, and what tells the selected one.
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
  virtual void allShown() {}               // which controls are enabled, and whatever else shows the values
  virtual void tellWrong(int /*edit*/) {}  // why the user can't leave it so
  virtual void typedIn(int /*edit*/) {}    // Enter was pressed in it, or it has lost the focus

  BOOL OnInitDialog() override;
  BOOL PreTranslateMessage(MSG* message) override;
  void DoDataExchange(CDataExchange& dx) override;

 private:
  struct Row {
    int id;
    std::function<void()> show;
    std::function<bool()> isWrong;  // of an edit
    bool isNumber = false;
  };
  void change(int id, const std::function<void()>& write);
  void addEdit(int id, std::function<OdString()> shown, std::function<bool()> isWrong);
  void showAllBut(int id);
  bool staysIn(int edit) const;
  bool goToWrongEdit();

  std::vector<Row> rows_;
  std::map<int, OdString> accepted_;  // what edits held before they were typed into
  std::vector<std::pair<int, std::unique_ptr<CWnd>>> objects_;
  bool isShowing_ = false;
};
