#include "core/registry_key.h"

#include <gtest/gtest.h>

TEST(RegistryKey, ValuesKeepTheirType) {
  KvRegistry key;
  uint32_t number = 7;
  OdString text;
  std::vector<uint8_t> bytes;
  EXPECT_FALSE(key.writeDword(L"Copies", 2) || key.readDword(L"Copies", number)) << "no key was set";

  const ProfileKey root = currentProfile() / L"Registry test";
  key.setKey(root, L"Plotting");
  std::vector<OdString> below, names, values;
  EXPECT_FALSE(key.readString(L"Paper", text));
  EXPECT_TRUE((root / L"Plotting").exists()) << "created by reading";
  EXPECT_FALSE(key.enumerate(&below, &names, &values));
  EXPECT_TRUE(key.writeDword(L"Copies", 4000000000u) && key.writeString(L"Paper", L"A4") &&
              key.writeBinary(L"Margins", {5, 0, 5}));
  EXPECT_FALSE(key.readString(L"Copies", text) || key.readDword(L"Paper", number) || key.readDword(L"Margins", number));
  EXPECT_EQ(number, 7u);
  EXPECT_TRUE(key.readDword(L"copies", number) && key.readString(L"Paper", text) && key.readBinary(L"Margins", bytes));
  EXPECT_EQ(number, 4000000000u);
  EXPECT_EQ(text, L"A4");
  EXPECT_EQ(bytes, (std::vector<uint8_t>{5, 0, 5}));
  EXPECT_TRUE(key.enumerate(&below, &names, &values));
  EXPECT_EQ(names, (std::vector<OdString>{L"Copies", L"Margins", L"Paper"}));
  EXPECT_EQ(values, (std::vector<OdString>{L"", L"", L"A4"}));
  EXPECT_TRUE(key.deleteValue(L"Paper"));
  EXPECT_FALSE(key.deleteValue(L"Paper"));
  root.remove();
}
