#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "core/path.h"
#include "extract/folder_options.h"

TEST(ExtractedFolders, LinksAreEnteredOnce) {
  const std::filesystem::path folder = std::filesystem::temp_directory_path() / "plans";
  std::filesystem::create_directories(folder / "sub");
  std::ofstream(folder / "a.dxf") << "x";
  std::ofstream(folder / "sub" / "b.dxf") << "x";
  std::filesystem::create_directory_symlink("..", folder / "sub" / "up");
  std::filesystem::create_directory_symlink(".", folder / "self");
  FolderOptions options;
  options.folder = visiblePath(folder.string());
  options.withSubfolders = true;
  EXPECT_EQ(options.files(), (std::vector<OdString>{L"a.dxf", L"sub\\b.dxf"}));
  std::ofstream(folder / "c.dwg") << "x";
  options.withSubfolders = false;
  options.usesWildcard = true;
  options.wildcard = L"*.dxf";
  EXPECT_EQ(options.files(), (std::vector<OdString>{L"a.dxf"}));
  options.wildcard = L"C*";
  EXPECT_EQ(options.files(), (std::vector<OdString>{L"c.dwg"}));
}
