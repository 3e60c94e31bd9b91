#include "core/chinese.h"

#include <gtest/gtest.h>

TEST(Chinese, ChangesItsScriptAndNothingElse) {
  EXPECT_EQ(toTraditional(L"图层A 标注：软件"), L"圖層A 標注：軟件");
  EXPECT_EQ(toTraditional(L"干扰干净重复占空比"), L"干擾乾淨重複占空比");
  EXPECT_EQ(toSimplified(L"圖層A 標註：軟件"), L"图层A 标注：软件");
}
