// Rows of a property list that look after themselves.
#include "../editor/command_line.h"
#include "windows/data_exchange.h"
#include "windows/dialog_script.h"
#include "windows/dialog_template.h"
#include "windows/host_dialog.h"
#include "windows/property_tree.h"

namespace {

struct PaletteDialog final : CKvUiDialog {
  CPropTree list;
  std::vector<OdString> log;

  PaletteDialog() : CKvUiDialog(928) {
    addDialogTemplates(
        "dialog 928 \"Properties\"\narea PropertyTree 5 width 320 height 100\nbuttons\n  button 1 \"OK\"");
  }
  void DoDataExchange(CDataExchange& dx) override { DDX_Control(dx, 5, list); }
  BOOL OnInitDialog() override {
    CKvUiDialog::OnInitDialog();
    const auto put = [this](const wchar_t* name) {
      return [this, name](const OdString& typed) {
        log.push_back(formatText(L"%s=%s", name, typed));
        return typed != L"bad";
      };
    };
    list.AddCategory(L"General");
    for (int i = 0; i < 8; ++i) list.AddRecord({.name = formatText(L"Value %d", i), .value = L"0"});
    const int geometry = list.AddCategory(L"Geometry");
    list.AddRecord({.name = L"Radius", .value = L"5", .varies = true, .put = put(L"Radius")});
    list.AddRecord({.name = L"Center",
                    .value = L"1,2",
                    .parts = {{.name = L"Center X", .value = L"1", .put = put(L"X")}},
                    .put = put(L"Center"),
                    .pick = [](OdString& value) {
                      value = L"7,8";
                      return true;
                    }});
    list.AddRecord({.name = L"Closed", .value = L"No", .choices = {L"Yes", L"No"}, .put = put(L"Closed")});
    list.ExpandCategory(geometry, false);
    return TRUE;
  }
};

using PropertyRecords = CommandLine;

TEST_F(PropertyRecords, AreReachedByNameAndTakeValues) {
  PaletteDialog d;
  queueWindowLines({L"show Radius", L"enter Radius 6", L"show Radius", L"enter Radius bad", L"show Radius",
                    L"press \"Pick Center\"", L"enter \"Center X\" 3", L"choose Closed Yes", L"show", L"ok"});
  EXPECT_EQ(d.DoModal(), IDOK);
  const std::vector<OdString> expected{L"Radius=6", L"Radius=bad", L"Center=7,8", L"X=3", L"Closed=Yes"};
  EXPECT_EQ(d.log, expected);
  const size_t varied = shown.find(L"*Varies*"), taken = shown.find(L"= 6");
  EXPECT_TRUE(varied < taken && taken != shown.npos) << utf8(shown);
  EXPECT_FALSE(wasShown(L"= bad")) << utf8(shown);
  EXPECT_TRUE(wasShown(L"= 7,8")) << utf8(shown);
}

// Each value that it takes fills the list anew.
struct RefillingDialog final : CKvUiDialog {
  CPropTree list;
  OdString width = L"1", height = L"2";
  bool isFolded = false;

  RefillingDialog() : CKvUiDialog(929) {
    addDialogTemplates("dialog 929 \"Size\"\narea PropertyTree 5 width 320 height 100\nbuttons\n  button 1 \"OK\"");
  }
  void DoDataExchange(CDataExchange& dx) override { DDX_Control(dx, 5, list); }
  BOOL OnInitDialog() override {
    CKvUiDialog::OnInitDialog();
    fill();
    list.ExpandCategory(0, false);
    return TRUE;
  }
  void OnOK() override {
    isFolded = !list.IsExpanded(0);
    CKvUiDialog::OnOK();
  }
  void fill() {
    list.RemoveAll();
    list.AddCategory(L"Color");
    list.AddCategory(L"Size");
    for (auto [name, value] : {std::pair(L"Width", &width), std::pair(L"Height", &height)})
      list.AddRecord({.name = name, .value = *value, .put = [this, value = value](const OdString& typed) {
                        if (typed != L"0") *value = typed;
                        fill();
                        return typed != L"0";
                      }});
  }
};

TEST_F(PropertyRecords, KeepTheKeysWhileTheirListIsFilledAnew) {
  RefillingDialog d;
  queueWindowLines({L"enter Width 5", L"key 0", L"key Enter", L"key 6", L"key Tab", L"key 7", L"key Enter", L"ok"});
  d.DoModal();
  EXPECT_EQ(d.width + L" " + d.height, L"6 7");
  EXPECT_TRUE(d.isFolded);
}

}  // namespace
