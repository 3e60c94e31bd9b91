// Entities of classes that nobody here knows: seen as their file shows them.
#include <gtest/gtest.h>
#include <regex>

#include <cstring>
#include <filesystem>
#include <fstream>

#include "blocks/proxy_entity.h"
#include "core/path.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/filer.h"
#include "database/id_mapping.h"
#include "database/proxy.h"

namespace {

// A picture as files carry it: parts with their length and kind.
class Picture {
 public:
  // Each value is appended as its bytes in memory, without padding, so the type of an argument
  // decides the layout: a coordinate must be written 10. and not 10, and a count must be an
  // int32_t.
  template <class... Values>
  Picture& part(uint32_t kind, Values... values) {
    std::string data;
    // A part without values, such as kind 31 below, leaves this unused.
    [[maybe_unused]] const auto add = [&](auto value) {
      data.append(reinterpret_cast<const char*>(&value), sizeof value);
    };
    (add(values), ...);
    // The length includes these eight bytes: a single int32_t makes a part of 12.
    const uint32_t head[] = {uint32_t(data.size() + 8), kind};
    parts_.append(reinterpret_cast<const char*>(head), sizeof head) += data;
    return *this;
  }
  // Gives the picture as groups of a .dxf file: its size in bytes, then the bytes as hexadecimal
  // digits. Eight zero bytes stand before the parts and count in the size.
  std::string groups() const {
    std::string digits, all = std::string(8, '\0') + parts_;
    for (char byte : all) {
      char two[3];
      // Where char is signed, a byte of 80 would become FFFFFF80 without the cast and be cut to
      // FF.
      std::snprintf(two, sizeof two, "%02X", uint8_t(byte));
      digits += two;
    }
    return "160\n" + std::to_string(all.size()) + "\n310\n" + digits + "\n";
  }

 private:
  std::string parts_;
};

// Gives the box of the first entity in model space as "minx,miny maxx,maxy", or "nothing" if it
// has none. The file is closed at the end of the writing statement, before it is read, and stays
// on disk afterwards; StayWhatTheyWere goes on with it.
std::string extentsOf(const std::string& sections) {
  const std::string path = std::filesystem::temp_directory_path() / "proxy.dxf";
  std::ofstream(path) << sections;
  OdDbDatabase drawing(false, true);
  EXPECT_EQ(drawing.dxfIn(visiblePath(path)), eOk);
  const OdDbObjectId id = open<OdDbBlockTableRecord>(drawing.getModelSpaceId())->newIterator().objectId();
  OdGeExtents3d box;
  if (open<OdDbEntity>(id)->getGeomExtents(box) != eOk) return "nothing";
  return utf8(formatText(L"%g,%g %g,%g", box.minPoint.x, box.minPoint.y, box.maxPoint.x, box.maxPoint.y));
}

std::string textOfFile(const std::string& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

// No CLASSES section tells of WIDGET, so the reader has just the picture among the common entity
// groups to go by.
std::string widget(const Picture& picture) {
  return "0\nSECTION\n2\nENTITIES\n0\nWIDGET\n5\n40\n100\nAcDbEntity\n8\n0\n" + picture.groups() +
         "100\nAcDbWidget\n70\n1\n0\nENDSEC\n0\nEOF\n";
}

}  // namespace

TEST(Proxies, LookLikeTheirPictures) {
  const int32_t two = 2;
  const Picture shapes = Picture()
                             .part(14, int32_t(1))
                             .part(2, 10., 10., 0., 2., 0., 0., 1.)  // a circle
                             .part(6, two, 0., 0., 0., 3., 4., 0.);  // a line
  // The circle reaches from 8 to 12 both ways and the line from (0,0) to (3,4); the box holds
  // both.
  EXPECT_EQ(extentsOf(widget(shapes)), "0,0 12,12");
  // A half circle from 0,0 to 10,0 as a bit-packed polyline of 29 bytes.
  const Picture arc = Picture().part(33, uint32_t(29), 0x08241044u, 0u, 0u, 0u, 0x03000000u, 0u, 0x40240000u, 0x18u);
  // The eight words after the length are 32 bytes, of which 29 count. The last number is left out,
  // as %g would show a tiny rounding error there instead of 0.
  EXPECT_EQ(extentsOf(widget(arc)).substr(0, 8), "0,-5 10,");
  // The 16 numbers are a matrix, row by row, with the shift by (100,50) in the last column. It
  // applies to the line that follows.
  const Picture moved = Picture()
                            .part(29, 1., 0., 0., 100., 0., 1., 0., 50., 0., 0., 1., 0., 0., 0., 0., 1.)
                            .part(6, two, 0., 0., 0., 3., 4., 0.)
                            .part(31);
  EXPECT_EQ(extentsOf(widget(moved)), "100,50 103,54");
  // The first part claims 2^30 points, about 24 GiB, but holds a single number, and the circle has
  // one number instead of seven. Neither may be read past its end.
  EXPECT_EQ(extentsOf(widget(Picture().part(6, int32_t(1 << 30), 0.).part(99, 1).part(2, 1.))), "nothing");  // damaged
}

TEST(Proxies, HaveTheirSizeInBlocks) {
  const std::string line = Picture().part(6, int32_t(2), 1., 1., 0., 3., 4., 0.).groups();
  // The insert doubles the line from (1,1) to (3,4) into (2,2) to (6,8), then moves it by 10 along
  // x.
  EXPECT_EQ(
      extentsOf("0\nSECTION\n2\nBLOCKS\n0\nBLOCK\n2\nWall\n70\n0\n10\n0\n20\n0\n0\nWIDGET\n5\n40\n100\nAcDbEntity\n"
                "8\n0\n" +
                line +
                "100\nAcDbWidget\n70\n1\n0\nENDBLK\n0\nENDSEC\n0\nSECTION\n2\nENTITIES\n0\nINSERT\n5\n"
                "41\n2\nWall\n10\n10\n20\n0\n41\n2\n42\n2\n0\nENDSEC\n0\nEOF\n"),
      "12,2 16,8");
}

TEST(Proxies, LookLikeTheirBlocks) {
  // The base point (1,1) is where the line starts, so the line runs from (0,0) to (3,4) relative
  // to it and lands at the position (20,30).
  const std::string block =
      "0\nSECTION\n2\nBLOCKS\n0\nBLOCK\n2\n*T1\n70\n1\n10\n1\n20\n1\n0\nLINE\n8\n0\n10\n1\n20\n1\n11\n4\n21\n5\n"
      "0\nENDBLK\n0\nENDSEC\n0\nSECTION\n2\nENTITIES\n0\nWIDGET\n5\n40\n100\nAcDbEntity\n8\n0\n100\n"
      "AcDbBlockReference\n2\n*T1\n10\n20\n20\n30\n30\n0\n";
  const std::string end = "100\nAcDbWidget\n70\n1\n0\nENDSEC\n0\nEOF\n";
  EXPECT_EQ(extentsOf(block + end), "20,30 23,34");
  // Scaling by 2 and 3 comes before the rotation: (3,4) becomes (6,12), then (-12,6) after 90
  // degrees, which is (8,36) from (20,30).
  EXPECT_EQ(extentsOf(block + "41\n2\n42\n3\n50\n90\n" + end), "8,30 20,36");
  // A normal of -Z turns the x axis of the object's own coordinates around, so 20 to 23 become -20
  // to -23 while y stays.
  EXPECT_EQ(extentsOf(block + "210\n0\n220\n0\n230\n-1\n" + end), "-23,30 -20,34");
  std::string inItself = block;  // damaged; drawn over and over this would never end
  for (int i = 0; i < 40; ++i)
    inItself.insert(inItself.find("0\nENDBLK"), "0\nWIDGET\n8\n0\n100\nAcDbBlockReference\n2\n*T1\n");
  // The references of the block to itself add nothing, and its line still counts.
  EXPECT_EQ(extentsOf(inItself + end), "20,30 23,34");
  std::string within = "0\nSECTION\n2\nBLOCKS\n";  // one another: 40 times as many with each block
  // The deepest block is written first, so each one is defined before another refers to it. Drawn
  // in full, the line of *T8 would appear 40^7 times, over 10^11.
  for (int level = 8; level >= 1; --level) {
    within +=
        "0\nBLOCK\n2\n*T" + std::to_string(level) + "\n70\n1\n10\n1\n20\n1\n0\nLINE\n10\n1\n20\n1\n11\n4\n21\n5\n";
    // Position and base point are both (1,1), so the nested blocks fall on the same line and the
    // box does not grow.
    for (int i = 0; i < 40 && level < 8; ++i)
      within += "0\nWIDGET\n100\nAcDbBlockReference\n2\n*T" + std::to_string(level + 1) + "\n10\n1\n20\n1\n";
    within += "0\nENDBLK\n";
  }
  // From here on the text is that of the simple case: the end of the section and a WIDGET that
  // refers to *T1.
  EXPECT_EQ(extentsOf(within + block.substr(block.find("0\nENDSEC")) + end), "20,30 23,34");
  // The name changes in the block and in the reference alike, so the block is still found, yet it
  // must not serve as the look of the entity.
  const std::string sheet =
      std::regex_replace(block, std::regex("\\*T1"), "*Paper_Space0");  // what the user draws there
  EXPECT_EQ(extentsOf(sheet + end), "nothing");
}

// Also where another one has that name.
TEST(Proxies, TakeTheirBlocksAlong) {
  // Makes a drawing whose *T1 has a line that ends at the given x. Both drawings go through one
  // file, each read before the next is written.
  const auto drawingWith = [](const std::string& end) {
    const std::string path = std::filesystem::temp_directory_path() / "proxy.dxf";
    std::ofstream(path)
        << "0\nSECTION\n2\nBLOCKS\n0\nBLOCK\n2\n*T1\n70\n1\n0\nLINE\n8\n0\n10\n1\n20\n1\n11\n" + end +
               "\n21\n5\n0\nENDBLK\n0\nENDSEC\n0\nSECTION\n2\nENTITIES\n0\nWIDGET\n5\n40\n100\n"
               "AcDbEntity\n8\n0\n100\nAcDbBlockReference\n2\n*T1\n100\nAcDbWidget\n70\n1\n0\nENDSEC\n0\nEOF\n";
    auto drawing = std::make_unique<OdDbDatabase>(false, true);
    EXPECT_EQ(drawing->dxfIn(visiblePath(path)), eOk);
    return drawing;
  };
  const auto partner = drawingWith("4"), own = drawingWith("9");
  OdDbObjectIdArray ids;
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(partner->getModelSpaceId())->newIterator()) ids.append(id);
  OdDbIdMapping mapping;
  // Both drawings have a *T1. kDrcIgnore keeps the one already there, but the copy must not end up
  // showing it.
  ASSERT_EQ(own->wblockCloneObjects(ids, own->getModelSpaceId(), mapping, OdDb::kDrcIgnore), eOk);
  std::string found;
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(own->getModelSpaceId())->newIterator()) {
    OdGeExtents3d box;
    open<OdDbEntity>(id)->getGeomExtents(box);
    found += utf8(formatText(L"%g ", box.maxPoint.x));
  }
  // With the other drawing's *T1 behind the copy this would be "9 9 ".
  EXPECT_EQ(found, "9 4 ");
}

// Files of other programs call them proxies, keep the picture elsewhere and name the class by its place.
TEST(Proxies, StayWhatTheyWere) {
  const Picture line = Picture().part(6, int32_t(2), 1., 1., 0., 3., 4., 0.);
  // Class numbers start at 500, so 501 in the entity means the second class here. UNUSED stands
  // first to make the place matter.
  const std::string classes =
      "0\nSECTION\n2\nCLASSES\n0\nCLASS\n1\nUNUSED\n2\nAcmeUnused\n0\nCLASS\n1\nWIDGET\n2\nAcmeWidget\n0\nENDSEC\n";
  const std::string entity =
      "0\nSECTION\n2\nENTITIES\n0\nACAD_PROXY_ENTITY\n5\n40\n100\nAcDbEntity\n8\n0\n100\nAcDbProxyEntity\n90\n498\n91\n"
      "501\n" +
      line.groups() + "161\n8\n311\nAB\n94\n0\n0\nENDSEC\n0\nEOF\n";
  const std::string path = std::filesystem::temp_directory_path() / "proxy.dxf";
  // Reads the file, notes which class the proxy stands for and saves the drawing over the same
  // file. A second call thus sees what the first one wrote.
  const auto standsFor = [&] {
    OdDbDatabase saved(false, true);
    EXPECT_EQ(saved.dxfIn(visiblePath(path)), eOk);
    const OdDbObjectId id = open<OdDbBlockTableRecord>(saved.getModelSpaceId())->newIterator().objectId();
    const OdString name = ProxyHolder::of(*open<OdDbObject>(id))->proxyContent().standsFor;
    EXPECT_EQ(saved.dxfOut(visiblePath(path), 16, OdDb::k2018), eOk);
    return name;
  };
  // Writes the file that the next two calls read.
  EXPECT_EQ(extentsOf(entity), "1,1 3,4");  // without its class
  EXPECT_EQ(standsFor(), L"");
  EXPECT_EQ(standsFor(), L"");

  EXPECT_EQ(extentsOf(classes + entity), "1,1 3,4");
  OdDbDatabase drawing(false, true);
  ASSERT_EQ(drawing.dxfIn(visiblePath(path)), eOk);
  ASSERT_EQ(drawing.dxfOut(visiblePath(path), 16, OdDb::k2018), eOk);
  // The text is read in full before extentsOf opens the same file for writing and empties it.
  EXPECT_EQ(extentsOf(textOfFile(path)), "1,1 3,4");
  OdDbDatabase again(false, true);
  ASSERT_EQ(again.dxfIn(visiblePath(path)), eOk);
  const OdDbObjectId id = open<OdDbBlockTableRecord>(again.getModelSpaceId())->newIterator().objectId();
  const ProxyContent& content = ProxyHolder::of(*open<OdDbObject>(id))->proxyContent();
  EXPECT_EQ(content.standsFor, L"WIDGET");
  EXPECT_EQ(content.className, L"AcmeWidget");
}

// With the layers that it names, which have other numbers there.
TEST(Proxies, KeepTheirPicturesInCopies) {
  std::string start = "0\nSECTION\n2\nTABLES\n0\nTABLE\n2\nLAYER\n";
  for (const char* name : {"0", "Unused", "Walls"}) start += std::string("0\nLAYER\n2\n") + name + "\n70\n0\n62\n7\n";
  start += "0\nENDTAB\n0\nENDSEC\n";
  // Layers are counted from 0 in the order of the table, so 2 means Walls.
  const Picture line = Picture().part(16, int32_t(2)).part(6, int32_t(2), 1., 1., 0., 3., 4., 0.);
  const std::string named =
      "0\nSECTION\n2\nENTITIES\n0\nACAD_PROXY_ENTITY\n5\n40\n100\nAcDbEntity\n8\n0\n100\nAcDbProxyEntity\n90\n498\n"
      "91\n501\n" +
      line.groups() + "94\n0\n0\nENDSEC\n0\nEOF\n";
  // One entity of an unknown class and one already stored as a proxy; both have to open as
  // OdDbProxyEntity in the copy.
  for (const std::string& entity : {widget(line), named}) {
    const std::string path = std::filesystem::temp_directory_path() / "proxy.dxf";
    std::ofstream(path) << start << entity;
    OdDbDatabase drawing(false, true);
    ASSERT_EQ(drawing.dxfIn(visiblePath(path)), eOk);
    const auto made = drawing.wblock(drawing.getModelSpaceId());
    const OdDbObjectId id = open<OdDbBlockTableRecord>(made->getModelSpaceId())->newIterator().objectId();
    const auto copy = open<OdDbProxyEntity>(id);
    OdGeExtents3d box;
    ASSERT_EQ(copy->getGeomExtents(box), eOk);
    EXPECT_EQ(box.maxPoint, OdGePoint3d(3, 4, 0));
    ASSERT_EQ(copy->shownRecords().size(), 1u);
    // The picture names its layer by place. As Unused stays behind, an unchanged 2 would no longer
    // lead to Walls.
    EXPECT_EQ(nameOfObject(copy->shownRecords()[0]), L"Walls");
    EXPECT_FALSE(made->getLayerTable()->has(L"Unused"));
  }
}
