#include "core/text_file.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "core/ini_file.h"
#include "core/path.h"
#include "core/temporary_folder.h"
#include "core/write_file.h"

namespace {

TEST(TextFile, EncodingsComeBack) {
  setSystemCodePage(L"GB18030");
  const OdString path = makeTemporaryFile(L"text"), text = L"墙体㐀 Wall\nsecond\n";
  for (TextEncoding encoding : {TextEncoding::kUtf8, TextEncoding::kUtf8Marked, TextEncoding::kUtf16,
                                TextEncoding::kUtf16BigEndian, TextEncoding::kSystemPage}) {
    ASSERT_TRUE(writeTextFile(path, text, encoding));
    OdString read;
    TextEncoding found;
    ASSERT_TRUE(readTextFile(path, read, &found));
    EXPECT_EQ(read, text);
    EXPECT_EQ(found, encoding);
  }
  ASSERT_TRUE(writeFile(path, "a\rb\r\n\nc"));
  OdString read;
  readTextFile(path, read);
  EXPECT_EQ(linesOf(read), (std::vector<OdString>{L"a", L"b", L"", L"c"}));
  setSystemCodePage(L"ANSI_1252");
  ASSERT_TRUE(writeFile(path,
                        "Gr\xF6\xDF"
                        "e"));
  readTextFile(path, read);
  EXPECT_EQ(read, L"Größe");
  EXPECT_FALSE(writeTextFile(path, L"Größe 墙", TextEncoding::kSystemPage));  // that page has no 墙
  readTextFile(path, read);
  EXPECT_EQ(read, L"Größe");
  setSystemCodePage({});
}

TEST(TextFile, SupportFilesComeBack) {
  const OdString path = makeTemporaryFile(L"support"), text = L"墙 L\\U+002Crun\rS\\u+002C \\U+\n";
  OdString read;
  ASSERT_TRUE(writeSupportFile(path, text) && readSupportFile(path, read));
  EXPECT_EQ(read, text);
}

TEST(TextFile, NothingIsAddedToLinksAndData) {
  const TemporaryFolder folder(L"links");
  const OdString file = joinPath(folder.path(), L"keys"), link = joinPath(folder.path(), L"own.lin");
  OdString text;
  TextEncoding encoding;
  EXPECT_TRUE(readToAppend(link, text, encoding) && text.empty());
  ASSERT_TRUE(writeFile(file, "secret"));
  std::filesystem::create_symlink(nativePath(file), nativePath(link));
  EXPECT_FALSE(readToAppend(link, text, encoding));
  ASSERT_TRUE(writeFile(file, std::string("\0\0\x27\x0A", 4)));
  EXPECT_FALSE(readToAppend(file, text, encoding));
  EXPECT_TRUE(text.empty());
}

TEST(TextFile, SupportFilesHoldNobodyUp) {
  const TemporaryFolder folder(L"support");
  const OdString path = joinPath(folder.path(), L"acadiso.pat");
  OdString text;
  ASSERT_TRUE(writeFile(path, "*Bricks"));
  EXPECT_TRUE(readSupportFile(path, text));
  std::filesystem::resize_file(nativePath(path), uintmax_t(1) << 36);
  EXPECT_FALSE(readSupportFile(path, text));
}

TEST(TextFile, SettingsKeepWhatIsNotTheirs) {
  const OdString path = makeTemporaryFile(L"ini");
  ASSERT_TRUE(writeFile(path, "; mine\n[Layers]\nWalls = \"a b\" \nempty=\n\n[Other]\nx=1\n"));
  IniFile file(path);
  EXPECT_EQ(file.text(L"layers", L"WALLS"), L"a b");
  EXPECT_TRUE(file.has(L"LAYERS") && !file.has(L"Doors"));
  file.set(L"Layers", L"Doors", L" 2 ");
  file.set(L"New", L"k", L"v");
  file.remove(L"Other");
  ASSERT_TRUE(file.save());
  std::string bytes;
  readFile(path, bytes);
  EXPECT_EQ(bytes, "; mine\r\n[Layers]\r\nWalls = \"a b\" \r\nempty=\r\nDoors=\" 2 \"\r\n\r\n[New]\r\nk=v\r\n");
  EXPECT_EQ(IniFile(path).text(L"Layers", L"doors"), L" 2 ");
}

TEST(TextFile, ListsAreOrderedForPeople) {
  std::vector<OdString> names{L"墙", L"b",  L"门",    L"A10",  L"_x",    L"窗",
                              L"a2", L"B1", L"Ärzte", L"Arzt", L"Zebra", L"arzte"};
  std::sort(names.begin(), names.end(), SortsBefore());
  EXPECT_EQ(names, (std::vector<OdString>{L"_x", L"A10", L"a2", L"Arzt", L"arzte", L"Ärzte", L"b", L"B1", L"Zebra",
                                          L"窗", L"门", L"墙"}));  // chuang, men, qiang
  EXPECT_EQ(compareForSorting(L"Wall", L"WALL"), 0);
}

}  // namespace
