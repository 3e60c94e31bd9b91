// The collapsible panels below the calculator's input line: number pad, functions, unit conversion, texts, variables.
#pragma once
#include "core/translation.h"
#include "quickcalc/analyser.h"
#include "quickcalc/variables.h"
#include "windows/controls.h"
#include "windows/property_tree.h"
#include "windows/tree_view.h"

class CKvQuickCalcDlg;

// A key of a panel; the keys are arranged in a grid.
struct QuickKey {
  int id;
  Text tip;
  const wchar_t *label, *typed;  // typed: text to insert; null if the panel handles the key itself
};

class QuickPanel : public CWnd {
 public:
  explicit QuickPanel(CKvQuickCalcDlg& calculator) : calculator_(calculator) {}
  bool isOpen = true;
  virtual int contentHeight() const = 0;

 protected:
  void addKeys(const QuickKey* keys, int rows, int columns, int firstId);
  void OnSize(UINT type, int width, int height) override;
  BOOL OnEraseBkgnd(CDC& dc) override;

  CKvQuickCalcDlg& calculator_;

 private:
  std::vector<std::unique_ptr<CButton>> keys_;
  int columns_ = 1;
};

class CQcNumPanelWnd final : public QuickPanel {
 public:
  explicit CQcNumPanelWnd(CKvQuickCalcDlg& calculator);
  int contentHeight() const override { return 27 * 6 + 10; }

 private:
  int OnCreate() override;
  void pressed(int id);
  void store(bool add);
  QuickValue memory_;
};

class CQcMathPanelWnd final : public QuickPanel {
 public:
  explicit CQcMathPanelWnd(CKvQuickCalcDlg& calculator);
  int contentHeight() const override { return 27 * 3 + 10; }

 private:
  int OnCreate() override;
};

// Unit conversion for lengths, angles, areas and volumes.
class CQcConvPanelWnd final : public QuickPanel {
 public:
  explicit CQcConvPanelWnd(CKvQuickCalcDlg& calculator) : QuickPanel(calculator) {}
  int contentHeight() const override { return 5 * 24 + 4; }

 private:
  int OnCreate() override;
  void OnSize(UINT type, int width, int height) override;
  BOOL PreTranslateMessage(MSG* message) override;
  void fill();
  void takeInput();
  bool convert(const OdString& typed);
  void transfer();

  CPropTree rows_;
  int kind_ = 0, from_ = 4, to_ = 4, valueRow_ = 0;
  OdString value_ = L"0", converted_ = L"0";
};

class CQcTextPanelWnd final : public QuickPanel {
 public:
  explicit CQcTextPanelWnd(CKvQuickCalcDlg& calculator);
  int contentHeight() const override { return 27 * 4 + 10; }

 private:
  int OnCreate() override;
};

// Tree of the user's variables, by category.
class CQcVarPanelWnd final : public QuickPanel {
 public:
  explicit CQcVarPanelWnd(CKvQuickCalcDlg& calculator);
  int contentHeight() const override { return 220; }

 private:
  int OnCreate() override;
  void OnDestroy() override;
  void OnSize(UINT type, int width, int height) override;
  void fill(const OdString& selected);
  void changed(const OdString& selected);
  void changedElsewhere();
  QuickVariable* variableAt(HTREEITEM item);
  QuickCategory* categoryAt(HTREEITEM item);

  void newVariable();
  void newCategory();
  void edit(HTREEITEM item);
  void remove(HTREEITEM item);
  void insert(HTREEITEM item);
  void rename(Notification& edited);
  void openMenu(Notification& click);
  void selectionChanged();

  QuickVariables& variables_ = quickVariables();
  CButton buttons_[4];
  CTreeCtrl tree_;
  CStatic details_;
};

class PanelTitle final : public CButton {
 public:
  bool isOpen = true;

 private:
  void OnPaint() override;
};

class CalculatorPanels final : public CWnd {
 public:
  explicit CalculatorPanels(CKvQuickCalcDlg& calculator);
  void create(CWnd* parent, int id);
  void place(const CRect& frame);

 private:
  void layOut();
  void OnVScroll(int code, int position, CWnd* bar) override;
  BOOL OnMouseWheel(int delta, CPoint point) override;
  BOOL OnEraseBkgnd(CDC& dc) override;

  CQcNumPanelWnd numbers_;
  CQcMathPanelWnd functions_;
  CQcConvPanelWnd units_;
  CQcTextPanelWnd texts_;
  CQcVarPanelWnd variables_;
  QuickPanel* const panels_[5] = {&numbers_, &functions_, &units_, &texts_, &variables_};
  PanelTitle titles_[5];
  CScrollBar bar_;
  int scrolled_ = 0;
};
