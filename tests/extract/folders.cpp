#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "core/path.h"
#include "core/temporary_folder.h"
#include "extract/folder_options.h"
#include "windows/named_files.h"

TEST(ExtractedFolders, LinksAreEnteredOnceAndOnlyWhereTheUserAgrees) {
  const std::filesystem::path folder = std::filesystem::temp_directory_path() / "plans";
  std::filesystem::create_directories(folder / "sub");
  std::ofstream(folder / "a.dxf") << "x";
  std::ofstream(folder / "sub" / "b.dxf") << "x";
  std::filesystem::create_directory_symlink("..", folder / "sub" / "up");
  std::filesystem::create_directory_symlink(".", folder / "self");
  const PassingFolder elsewhere(L"elsewhere");
  ASSERT_TRUE(writeFile(joinPath(elsewhere.path(), L"c.dxf"), "x"));
  std::filesystem::create_directory_symlink(nativePath(elsewhere.path()), folder / "linked");
  FolderOptions options;
  options.folder = visiblePath(folder.string());
  options.withSubfolders = true;
  const OdString work = joinPath(options.folder, L"a.dxf");
  letUse({{work, options.folder, true}});
  EXPECT_EQ(options.files(work), (std::vector<OdString>{L"a.dxf", L"sub\\b.dxf"}));
  letUse({{work, elsewhere.path(), true}});
  EXPECT_EQ(options.files(work), (std::vector<OdString>{L"a.dxf", L"linked\\c.dxf", L"sub\\b.dxf"}));
  std::ofstream(folder / "c.dwg") << "x";
  options.withSubfolders = false, options.usesWildcard = true;
  options.wildcard = L"*.dxf";
  EXPECT_EQ(options.files(work), (std::vector<OdString>{L"a.dxf"}));
  options.wildcard = L"C*";
  EXPECT_EQ(options.files(work), (std::vector<OdString>{L"c.dwg"}));
}
