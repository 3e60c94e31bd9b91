// What the Visual Styles palette shows of a style. The style for flat wireframes stands for system variables instead.
#pragma once
#include "controls/live_rows.h"
#include "core/translation.h"
#include "database/id.h"
#include "database/styles/visual_style.h"

class StyleRows : public LiveRows {
 public:
  using LiveRows::LiveRows;
  void show(OdDbObjectId style);  // null: nothing

  // Strengths that are kept while they are off.
  enum Switch { kHighlight, kOpacity, kOverhang, kJitter };
  bool canSwitch(Switch what) const;  // false: the style has no row for it, or no faces to show it on
  bool isOn(Switch what) const;
  void toggle(Switch what) const;

 private:
  struct Title {
    Text name, tip;
  };
  struct Choice {
    OdString text;
    int value;
  };
  using Number = std::function<double()>;
  using PutNumber = std::function<void(double)>;  // none: the value is only shown
  struct Range {
    double least, most;
    bool whole = true;
  };
  void number(const Title& title, const Number& value, const PutNumber& put, Range range);
  void choice(const Title& title, const Number& value, const PutNumber& put, const std::vector<Choice>& choices);
  void trait(const Title& title, int property, Range range);
  void trait(const Title& title, int property, const std::vector<Choice>& choices, bool canChange = true);
  void flag(const Title& title, int property, int bit, const std::vector<Choice>& choices);
  void color(const Title& title, int property, bool canChange = true);
  void variable(const Title& title, const wchar_t* variable, Range range);
  void variable(const Title& title, const wchar_t* variable, const std::vector<Choice>& choices);
  void variableColor(const Title& title, const wchar_t* variable);
  void strength(const Title& title, Switch what, int property, double factor = 1);

  int valueOf(int property) const;
  void change(const std::function<void(OdDbVisualStyle&)>& step) const;

  void showFaces(int type);
  void showEdges();
  void showWireframe2d();

  std::array<int, 6> shape() const;  // what the rows depend on

  OdDbObjectId style_;
  std::array<int, 6> shape_{};
};
