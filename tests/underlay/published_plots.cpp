// The reader of published plots (.dwf). Its commands on underlays are tested in published_plot.txt.
#include "core/path.h"
#include "core/temporary_folder.h"
#include "core/write_file.h"
#include "graphics/page_file.h"
#include "graphics/pixels.h"

using namespace std::string_literals;

namespace {

// A sheet of 11 by 8.5 inches. The matrix scales by 0.001, so drawing units are thousandths of an
// inch and 1000,1000 lies one inch in from two edges. Tests append their commands to this.
const std::string header =
    "(DWF V00.55)(PlotInfo show 0 in 11 8.5 0 0 11 8.5 ((0.001 0 0)(0 0.001 0)(0 0 1)))"
    "(Color 0,0,0,255)";

// Gives each call a new numbered file, so that no call overwrites one that an earlier result may
// still read from. The static folder lasts until the program ends.
std::shared_ptr<const PageFile> open(const std::string& bytes) {
  static const TemporaryFolder folder(L"plots");
  static int count = 0;
  const OdString path = joinPath(folder.path(), formatText(L"%d.dwf", ++count));
  writeFile(path, bytes);
  return openPages(plotReader, path);
}

// Draws the first page at 20 pixels to the inch, as 220 by 170 pixels show 11 by 8.5 inches. A
// file that can't be opened or drawn gives an empty vector.
std::vector<uint32_t> pictureOf(const std::string& bytes) {
  Pixels pixels(220, 170);
  const auto file = open(bytes);
  return file && file->draw(0, {}, pixels) ? pixels.argb : std::vector<uint32_t>();
}
// An empty vector counts as blank, too. Tests ask this before they compare pictures, since two
// failed drawings would otherwise pass as equal.
bool isBlank(const std::vector<uint32_t>& picture) {
  return std::ranges::all_of(picture, [](uint32_t pixel) { return !pixel; });
}

// Copies the numbers as they lie in memory, so the order of their bytes is that of the machine.
// The type sets the width: steps writes two bytes for each number and longSteps four.
template <class T>
std::string binary(std::initializer_list<T> values) {
  std::string bytes;
  for (T value : values) bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
  return bytes;
}
std::string steps(std::initializer_list<int16_t> values) { return binary(values); }
std::string longSteps(std::initializer_list<int32_t> values) { return binary(values); }

}  // namespace

// The points of binary commands are steps from the last one: a single mistake would move everything after it.
TEST(PublishedPlots, ShowTheSameInTextAndBinaryForm) {
  const auto text =
      pictureOf(header +
                "L 1000,1000 3000,1500 P 3 4000,1000 5000,2000 6000,1000 (LineWeight 60)"
                "R 8000,2000 700 (LineWeight 0)(Circle 2000,4000 800 0,16384)"
                "(Font (Height 600))(Text 4000,4000 'plan' (Bounds 4000,3800 6000,3800 6000,4400 4000,4400))"
                "(Ellipse 8000,4500 900,400 0,0 8192)(Contour 2 4 3 1000,6000 3000,6000 3000,7500 1000,7500 "
                "1500,6500 2500,6500 2000,7000)T 4 4000,6000 4000,7000 6000,6000 6000,7000"
                "B 1 7000,6000 7500,8000 9000,8000 9500,6000(Color 255,0,0,255)L 500,500 10500,500(EndOfDWF)");
  // Starts at 1000,1000, and each point is then given from the last one. The line steps by 0,0 and
  // 2000,500 to 3000,1500, from where 1000,-500 leads to 4000,1000, the start of the polyline in
  // the text form. The corners of the text's bounds count as well: the last is 4000,4400, and
  // 4000,100 from there is the centre of the ellipse, 8000,4500. The functions need the :: because
  // this variable hides steps within its own initializer.
  const auto steps =
      pictureOf(header + "O" + longSteps({1000, 1000}) + "\x0C" + ::steps({0, 0, 2000, 500}) + "\x10\3" +
                ::steps({1000, -500, 1000, 1000, 1000, -1000}) + "\x17" + longSteps({60}) + "r" +
                longSteps({2000, 1000, 700}) + "\x17" + longSteps({0}) + "\x92" + longSteps({-6000, 2000, 800}) +
                binary<uint16_t>({0, 16384}) + "\x06" + binary<uint16_t>({0x20}) + longSteps({600}) + "\x18" +
                longSteps({2000, 0}) + "'plan'\1\1" + longSteps({0, -200, 2000, 0, 0, 600, -2000, 0}) + "e" +
                longSteps({4000, 100, 900, 400}) + binary<uint16_t>({0, 0, 8192}) + "\x0B\2\4\3" +
                ::steps({-7000, 1500, 2000, 0, 0, 1500, -2000, 0, 500, -1000, 1000, 0, -500, 500}) + "\x14\4" +
                ::steps({2000, -1000, 0, 1000, 2000, -1000, 0, 1000}) + "b\1" +
                longSteps({1000, -1000, 500, 2000, 1500, 0, 500, -2000}) + "\3\xFF"s + "\0\0\xFF"s + "l" +
                longSteps({-9000, -5500, 10000, 0}));
  EXPECT_FALSE(isBlank(text));
  EXPECT_EQ(steps, text);
}

// Old files hold most commands in compressed blocks.
TEST(PublishedPlots, ReadBothCompressions) {
  const auto plain = pictureOf(header + "L 1000,1000 9000,6000");
  const std::string inflated =
      "\x78\xF9\x5C\xBC\x15\xB9\x43\x5E\x9A\x67\xA0\x09\x5D\x63\x68\xA0\x03\x82\xC0\xBE\x92\xA6\x8F\x02\x68\xE1"
      "\x9C\x0E\x88\x50\x00\xE9\xD3\x01\xAD\x99\xD3\x70\xCD\x4B\xF1\x4F\x73\x09\x77\xD3\x04\x00\x0D\x56\x0F\xA5"s;
  // The suffix s keeps the zero bytes, at which a plain literal would end on its way into a
  // string.
  const std::string unpacked = "\x17L 1000,\4\0\x0A 9000,6000\0"s;  // copies the second "1000"
  EXPECT_FALSE(isBlank(plain));
  // The four bytes of size after the brace are zero in both blocks, and the contents still have to
  // be read in full.
  EXPECT_EQ(pictureOf(header + "{\0\0\0\0\x11\0"s + inflated + "}(EndOfDWF)"), plain);
  EXPECT_EQ(pictureOf(header + "{\0\0\0\0\x10\0"s + unpacked + "}(EndOfDWF)"), plain);
}

// Arcs, dashes and lines without width are what most programs lose. The sheet itself stays open.
TEST(PublishedPlots, ShowPagesInMarkup) {
  // The path is relative, so the tests have to run in the folder that holds tests.
  const auto file = openPages(plotReader, L"tests/underlay/published_plot/plan.dwfx");
  Pixels pixels(1056, 816);
  ASSERT_TRUE(file && file->draw(0, {}, pixels));
  EXPECT_EQ(pixels.at(150, 50), 0xFFFF0000) << "top of a circle";
  EXPECT_EQ(pixels.at(310, 100), 0xFF0000FF) << "dash";
  // Zero means that nothing was painted at all: white paper would have its alpha set.
  EXPECT_EQ(pixels.at(320, 100), 0u) << "gap";
  // Only the alpha is compared: a line without width must still cover its pixel fully.
  EXPECT_EQ(pixels.at(400, 150) >> 24, 255u) << "thin line";
  EXPECT_EQ(pixels.at(800, 160), 0xFFFF00FF) << "top of an elliptical arc";
  EXPECT_EQ(pixels.at(875, 450), 0xFFFF00FF) << "smooth curve after a line";
  EXPECT_EQ(pixels.at(1000, 700), 0u);
  Pixels without(1056, 816);
  ASSERT_TRUE(file->draw(0, {false, true}, without));
  EXPECT_EQ(without.at(150, 50), 0u) << "its layer is off";
  // The thin line is still there, so a layer was switched off and not the whole page.
  EXPECT_EQ(without.at(400, 150) >> 24, 255u);
}

// Its only letter is a block, which no other font shows in place of an "A".
TEST(PublishedPlots, UseTheirOwnFonts) {
  const auto file = openPages(plotReader, L"tests/underlay/published_plot/signs.dwf");
  Pixels pixels(100, 100);
  ASSERT_TRUE(file && file->draw(0, {}, pixels));
  for (const auto& [x, y] : {std::pair(12, 42), {12, 78}, {48, 42}, {30, 60}}) EXPECT_EQ(pixels.at(x, y), 0xFFFF0000);
  // A page painted red all over would pass the four points above. This one rules it out.
  EXPECT_FALSE(pixels.at(52, 60));
}

// Rotated plots may count an axis down from the largest number.
TEST(PublishedPlots, MoveRotatedPlotsOntoThePaper) {
  // The sheet is 11000 units wide. If its right edge lies at 2147483647, the largest 32-bit
  // integer, these two numbers are 1000 and 9000 units from its left edge, just as in the plain
  // plot. Subtracting first keeps the sums within an int.
  const std::string far = std::to_string(2147483647 - 11000 + 1000),
                    farther = std::to_string(2147483647 - 11000 + 9000);
  EXPECT_EQ(pictureOf(header + "L " + far + ",1000 " + farther + ",6000"), pictureOf(header + "L 1000,1000 9000,6000"));
}

TEST(PublishedPlots, SurviveDamageAndMalice) {
  const std::string line = header + "L 1000,1000 9000,6000";
  // Each damaged end follows this sound line. The picture must equal that of the line alone: what
  // was read before the damage is kept, and the damage itself adds nothing.
  const auto plain = pictureOf(line);
  const std::string damaged[] = {"\x70\xFF"s,                    // more points than bytes
                                 "{\xFF\xFF\xFF\xFF\6\0"s,       // a block of 4 GB
                                 "(Text 0,0 {\xFF\xFF\xFF\x7F",  // a text of that size
                                 "(DashPattern 1 --",            // no numbers
                                 "(Layer 1 'frame",              // no end
                                 "(Contour 2000000000 1",        // rings that aren't there
                                 "\x01"
                                 "L 0,0 9000,0"};  // an unknown command
  for (const std::string& end : damaged) EXPECT_EQ(pictureOf(line + end), plain) << end;
  // A macro that draws itself twice.
  const auto endless = open("(W2D V06.01)(View 0,0 9,9)(Macro 1 1 (M 2 0,0 1,1))G 1 S 1 M 1 0,0");
  // That the call returns at all is what counts here, because each run of the macro asks for
  // another two.
  EXPECT_TRUE(endless);
  EXPECT_FALSE(open("(DWF V07.00)L 0,0 9,9"));
  // These bytes begin like a ZIP archive, but no archive follows, so the answer has to be null and
  // not a file without pages.
  EXPECT_FALSE(open("(DWF V06.00)PK\3\4 and nothing else"));
}
