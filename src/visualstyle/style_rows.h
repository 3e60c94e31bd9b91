// Property rows of the Visual Styles palette. For the 2D wireframe style they show system variables instead.
#pragma once
#include "controls/live_rows.h"
#include "core/translation.h"
#include "database/id.h"
#include "database/styles/visual_style.h"

class StyleRows : public LiveRows {
 public:
  using LiveRows::LiveRows;
  void show(OdDbObjectId style);  // null shows nothing

  // Effects that can be switched off without losing their strength.
  enum Switch { kHighlight, kOpacity, kOverhang, kJitter };
  bool canSwitch(Switch what) const;  // false if the style has no such row, or no faces to apply it to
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
  using PutNumber = std::function<void(double)>;  // if empty, the value is read-only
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
  void variable(const Title& title, VariableName variable, Range range);
  void variable(const Title& title, VariableName variable, const std::vector<Choice>& choices);
  void variableColor(const Title& title, VariableName variable);
  void strength(const Title& title, Switch what, int property, double factor = 1);

  int valueOf(int property) const;
  void change(const std::function<void(OdDbVisualStyle&)>& step) const;

  void showFaces(int type);
  void showEdges();
  void showWireframe2d();

  std::array<int, 6> shape() const;  // the values that determine which rows exist

  OdDbObjectId style_;
  std::array<int, 6> shape_{};
};
