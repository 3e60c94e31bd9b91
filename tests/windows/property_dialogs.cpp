#include "windows/property_dialogs.h"

#include "../editor/command_line.h"
#include "core/color.h"
#include "windows/dialog_script.h"

namespace {

using PropertyDialogs = CommandLine;

TEST_F(PropertyDialogs, ChooseLineweightsAndTransparency) {
  int weight = OdDb::kLnWtByLayer;
  queueWindowLines({L"choose 10 \"0.30 mm\"", L"ok"});
  EXPECT_TRUE(kvedLineWeightDialog(weight, true, weight));
  EXPECT_EQ(weight, 30);
  OdString percent = L"10";
  queueWindowLines({L"enter 10 95", L"ok", L"ok", L"enter 10 40", L"ok"});
  EXPECT_TRUE(getDlgLayerTransparency(percent, percent));
  EXPECT_EQ(percent, L"40");
  EXPECT_TRUE(wasShown(L"from 0 to 90")) << utf8(shown);
}

}  // namespace
