// What the Visual Styles palette shows of a style. The style for flat wireframes stands for system variables instead.
#pragma once
#include "controls/live_rows.h"
#include "database/id.h"
#include "database/styles/visual_style.h"

class StyleRows : public LiveRows {
 public:
  using LiveRows::LiveRows;
  void show(OdDbObjectId style);  // null: nothing
  void follow();                  // after a change: some values bring rows or take them away

 private:
  struct Choice {
    OdString text;
    int value;
  };
  using Number = std::function<double()>;
  using PutNumber = std::function<void(double)>;
  struct Range {
    double least, most;
    bool whole = true;
  };
  void number(const OdString& name, const Number& value, const PutNumber& put, Range range);
  void choice(const OdString& name, const Number& value, const PutNumber& put, const std::vector<Choice>& choices);
  void trait(const OdString& name, int property, Range range);
  void trait(const OdString& name, int property, const std::vector<Choice>& choices);
  void flag(const OdString& name, int property, int bit, const std::vector<Choice>& choices);
  void color(const OdString& name, int property);
  void variable(const OdString& name, const wchar_t* variable, Range range);
  void variable(const OdString& name, const wchar_t* variable, const std::vector<Choice>& choices);
  void variableColor(const OdString& name, const wchar_t* variable);
  void switched(const OdString& name, int property, int flags, int bit, double factor);

  int valueOf(int property) const;
  void change(const std::function<void(OdDbVisualStyle&)>& step) const;

  void showFaces(int type);
  void showEdges();
  void showWireframe2d();

  std::array<int, 3> shape() const;  // what the rows depend on

  OdDbObjectId style_;
  std::array<int, 3> shape_{};
};
