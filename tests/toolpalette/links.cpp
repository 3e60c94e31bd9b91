/*
 * Imports a tool palette from a folder that holds a link and files that aren't pictures, then
 * exports it to a place where the image cache is itself a link. Counting files shows whether
 * anything was read or written behind the links. The steps build on one another: the palette
 * imported first is the one exported later, and the last part exports it again and again to the
 * same folder to see what is replaced and what is kept.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "core/path.h"
#include "core/temporary_folder.h"
#include "graphics/image_file.h"
#include "toolpalette/group_files.h"
#include "toolpalette/scheme.h"

namespace fs = std::filesystem;

// A palette of others lies in a folder with links of theirs.
TEST(ToolPalettes, TakeAndWriteNothingBehindLinks) {
  const PassingFolder home(L"home");
  const auto at = [&](const wchar_t* name) { return joinPath(home.path(), name); };
  for (const wchar_t* name : {L"theirs", L"private", L"own", L"back\\Doors"}) ASSERT_TRUE(createFolder(at(name)));
  const Pixels picture(32, 32);
  ASSERT_TRUE(saveImage(at(L"theirs\\round.png"), picture) && saveImage(at(L"private\\face.png"), picture));
  ASSERT_TRUE(writeFile(at(L"theirs\\start.desktop"), "[Desktop Entry]"));
  // The target of a link is relative to the folder that holds the link, so this one leads from
  // theirs to private beside it.
  fs::create_symlink("../private", nativePath(at(L"theirs")) + "/KvTpCatalog.hnx");
  std::string images;
  // Three images are named but only round.png may arrive: the second path climbs out of the
  // palette's folder, and the third file holds text instead of a picture.
  for (const char* name : {"round.png", "../private/face.png", "start.desktop"})
    images += std::string("<Image Source='") + name + "' Type='4' BkColor='0' EOL='FALSE'/>";
  ASSERT_TRUE(writeFile(at(L"theirs\\YbTpCatalog.qcz"),
                        "<ToolPalettes><Variables/><Packages><ID/><Name/><Description/></Packages>"
                        "<Palettes><ID/><Name/><Description/>"
                        "<Item TYPE='Palette' CLSID='59F1C240-84F8-4899-8F34-D5F3D44208B6' EOL='TRUE'>"
                        "<ID>7EDCD058-9661-4742-AF0F-70A7C44D01DE</ID><Name>Doors</Name><Description/>"
                        "<Item TYPE='CommandTool' CLSID='89D41BFF-C8D0-4A40-A953-587F4D0DBF67' EOL='TRUE'>"
                        "<ID>90C4E7B9-ECD3-4CCE-8FCA-55CDDF3BA802</ID><Name>Round</Name><Description/>" +
                            images +
                            "<CmdName/><Description/><Macro>_CIRCLE</Macro><ElementID/><SmallIcon/><BigIcon/><Color/>"
                            "<Layer/><LineType/><LineTypeScale/><PlotStyle/><LineWeight>-4</LineWeight><TextStyle/>"
                            "<DimStyle/></Item><ViewStyle>3</ViewStyle><ImageWidth>32</ImageWidth>"
                            "<ImageHeight>32</ImageHeight></Item></Palettes>"
                            "<Catalog><ID/><Name/><Description/></Catalog></ToolPalettes>"));
  YbTcScheme own(at(L"own"));
  ASSERT_TRUE(importPalettes(at(L"theirs"), own));
  EXPECT_EQ(findFiles(at(L"own\\ImageCache\\*")).size(), 1u);

  // The palette is called Doors, so its export goes to this very folder, where the user's drawing
  // must outlive it.
  ASSERT_TRUE(writeFile(at(L"back\\Doors\\A plan.dwg"), "mine"));
  // The first target leads out to private, the second back to Doors itself, where emptying the
  // cache would delete the drawing.
  for (const char* target : {"../../private", "."}) {
    fs::create_symlink(target, nativePath(at(L"back\\Doors")) + "/ImageCache");
    EXPECT_EQ(exportPalette(*own.paletteTab().itemsOf<YbTcPalette>().front(), at(L"back")), L"");
    EXPECT_EQ(findFiles(at(L"private\\*")).size(), 1u);
    EXPECT_TRUE(fileExists(at(L"back\\Doors\\A plan.dwg")));
    // This deletes the link and not what it points to. The name has to be free again, as
    // create_symlink throws if it is taken.
    fs::remove(nativePath(at(L"back\\Doors")) + "/ImageCache");
  }

  // What is sent holds the tools of today only, and what others have put there.
  YbTcPalette& doors = *own.paletteTab().itemsOf<YbTcPalette>().front();
  EXPECT_EQ(exportPalette(doors, at(L"back")), L"");
  EXPECT_EQ(findFiles(at(L"back\\Doors\\ImageCache\\*")).size(), 1u);
  // A second export to the same place must not pile up images beside those of the first.
  EXPECT_EQ(exportPalette(doors, at(L"back")), L"");
  EXPECT_EQ(findFiles(at(L"back\\Doors\\ImageCache\\*")).size(), 1u);
  // That was the palette's only tool, so the image that the last export left behind has to go.
  doors.deleteItem(doors.itemAt(0));
  const OdString chair = at(L"back\\Doors\\SourceCache\\chair\\chair.dwg");
  // No tool of this palette brought this file here, so the next export has to leave it alone.
  ASSERT_TRUE(createFolder(folderOf(chair)) && writeFile(chair, "a colleague's"));
  EXPECT_EQ(exportPalette(doors, at(L"back")), L"");
  EXPECT_TRUE(findFiles(at(L"back\\Doors\\ImageCache\\*")).empty());
  EXPECT_TRUE(fileExists(chair));
  EXPECT_EQ(findFiles(at(L"private\\*")).size(), 1u);
}
