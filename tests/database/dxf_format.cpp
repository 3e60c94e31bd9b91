/*
 * Writes DXF groups with DxfOutput, reads them back with DxfInput and checks that values survive.
 * Tests of single values go through firstObject, which returns the items of the first object.
 * DxfText is tested alone, turning stored bytes into wide text and back by version and code page.
 * Damaged data goes straight to DxfInput, because its state after reading has stopped is what
 * counts there.
 */
#include "database/files/dxf_format.h"

#include <gtest/gtest.h>

// An empty result stands both for data that isn't DXF and for data without an object, so callers
// check the size before they index.
static std::vector<DxfItem> firstObject(const std::string& data) {
  DxfInput input(data);
  return input.isDxf() && input.next() ? input.items() : std::vector<DxfItem>();
}

TEST(DxfFormat, EveryKindOfGroupComesBack) {
  struct {
    OdDb::DwgVersion version;
    int decimals;
  } forms[] = {{OdDb::kR12, 16},  {OdDb::kR12, -1},  {OdDb::k2000, 16},
               {OdDb::k2000, -1}, {OdDb::k2018, 16}, {OdDb::k2018, -1}};
  const OdString hard = L"Höhe ^ \\U 你\x1F600\n\tend";
  const std::vector<uint8_t> bytes(300, 0xA5);
  const double point[] = {1.0 / 3, -2e-17, 1e300};
  for (auto form : forms) {
    SCOPED_TRACE(testing::Message() << form.version << " " << form.decimals);
    DxfOutput out(form.version, form.decimals, L"ANSI_1252");
    out.word(0, "SECTION");
    out.text(1, hard);
    out.point(10, point, 3);
    out.point(11, point, 2);
    out.integer(70, -5);
    out.integer(90, 1 << 30);
    out.integer(160, int64_t(1) << 40);
    out.integer(290, 1);
    out.handle(330, 0x1F2E3D4C5B);
    out.bytes(310, bytes);
    out.real(1040, 0.5);
    // Groups 271 and 70 hold integers, so text, a real or bytes there must leave no item.
    out.text(271, L"x");
    out.real(70, 0.5);
    out.bytes(70, bytes);
    out.text(12000, L"x");    // would be damage,
    out.point(30, point, 3);  // or a radius
    out.word(0, "EOF");

    auto items = firstObject(out.data());
    // Eight items come before the bytes and the real of group 1040 after them, so the 300 bytes
    // take three items, 8 to 10, and the real is item 11.
    ASSERT_EQ(items.size(), 12u);
    EXPECT_EQ(DxfText(form.version, L"ANSI_1252").decode({items[0].text, items[0].length}), hard);
    EXPECT_EQ(items[1].length, 3u);
    EXPECT_TRUE(std::equal(point, point + 3, items[1].real));
    EXPECT_EQ(items[2].length, 2u);
    EXPECT_EQ(items[3].integer, -5);
    EXPECT_EQ(items[4].integer, 1 << 30);
    EXPECT_EQ(items[5].integer, int64_t(1) << 40);
    EXPECT_EQ(items[6].integer, 1);
    EXPECT_EQ(uint64_t(items[7].integer), 0x1F2E3D4C5Bu);
    EXPECT_EQ(items[11].real[0], 0.5);
  }
}

TEST(DxfFormat, NumbersAreReadToTheLastDigit) {
  for (const char* number : {"0.1", "-0.0", "12", "5.", "-.5", "70.123456789012345", "0.30000000000000004", "+3", " 7 ",
                             "9007199254740993", "123456789012345678901", "1.7976931348623157e308", "-2.5E-3"}) {
    for (const char* rest : {"140\r\n1\n  0\nEOF\n", "0\nEOF\n"}) {  // the last group is read with more care
      auto items = firstObject(std::string("  0\nSECTION\n 40\n") + number + "\n" + rest);
      ASSERT_FALSE(items.empty()) << number;
      // strtod sets the rounding: 9007199254740993 is 2^53 + 1, which a double can't hold.
      EXPECT_EQ(items[0].real[0], std::strtod(number, nullptr)) << number;
      EXPECT_EQ(items.back().group, rest[0] == '1' ? 140 : 40);
    }
  }
}

TEST(DxfFormat, NumbersThatTheirGroupCannotHoldAreNone) {
  // A value out of range leaves its item in place with 0: 681607708 is too large for group 70 but
  // fits group 90, while 65535 still passes in 71.
  const auto items = firstObject("  0\nSECTION\n 70\n681607708\n 71\n65535\n 90\n681607708\n 72\n-99999\n  0\nEOF\n");
  ASSERT_EQ(items.size(), 4u);
  const int64_t expected[] = {0, 65535, 681607708, 0};
  for (size_t i = 0; i < 4; ++i) EXPECT_EQ(items[i].integer, expected[i]);
}

TEST(DxfFormat, ReadsTextOfEachCodePage) {
  struct {
    OdDb::DwgVersion version;
    const wchar_t* page;
    const char* text;
    const wchar_t* expected;
  } cases[] = {
      {OdDb::k2000, L"ANSI_1252", "H\xF6he", L"Höhe"},
      {OdDb::k2000, L"ANSI_936", "\xC4\xE3", L"你"},
      {OdDb::k2000, L"ANSI_932", "\x83\x5C", L"ソ"},  // its second byte looks like a backslash
      {OdDb::k2000, L"ANSI_1361", "1\\P2", L"1\\P2"},
      {OdDb::k2018, L"ANSI_936", "\xE4\xBD\xA0", L"你"},
      {OdDb::k2018, L"ANSI_1252", "Gr\xFC\xDF", L"Grüß"},  // some programs never learnt UTF-8
      {OdDb::k2000, L"DOS866", "\x8F\xE0", L"Пр"},
      {OdDb::k2000, L"ISO8859-2", "\xE8", L"č"},
      {OdDb::k2000, L"ANSI_037", "T\xFCr 2.10", L"Tür 2.10"},  // no drawing is written in such a page
      {OdDb::k2018, L"", "\\U+4F60 \\M+5C4E3 \\U+12 a^ b^Jc", L"你 你 \\U+12 a^b\nc"},
      {OdDb::k2018, L"", "100^", L"100^"},
  };
  // For k2018 the bytes count as UTF-8 whatever page is named, and the page serves where they
  // aren't valid UTF-8, as with FC DF. An escape with too few digits, \U+12, stays as it is.
  for (auto& c : cases) EXPECT_EQ(DxfText(c.version, c.page).decode(c.text), c.expected) << c.text;
}

// As in old files that tell no page: "Küche", written under DOS.
TEST(DxfFormat, BytesThatStandForNoLetterStay) {
  const DxfText text(OdDb::k2000, L"ANSI_1252");
  std::string back;
  // Octal 201 is byte 0x81, to which ANSI_1252 gives no letter.
  text.encode(text.decode("K\201che"), back);
  EXPECT_EQ(back, "K\201che");
}

// Pages tell the yen sign as a backslash.
TEST(DxfFormat, LettersThatThePageLacksComeBack) {
  const DxfText text(OdDb::k2000, L"ANSI_932");
  std::string written;
  // Written as the plain byte 0x5C, the sign would be read back as a backslash.
  text.encode(L"\u00A51,700", written);
  EXPECT_EQ(text.decode(written), L"\u00A51,700");
}

TEST(DxfFormat, DamageIsFoundAtItsLine) {
  struct {
    const char* data;
    bool isDxf;
    const wchar_t* place;
  } cases[] = {
      {"", false, L""},
      {"hello\nworld\n", false, L""},
      {"999\nremark\n  0\r\nSECTION\r\n  x\r\n1\r\n", true, L"line 5"},
      {"0\nSECTION\n10\n", true, L"line 3"},
      {"0\nSECTION\n\n\n10\n1\n", true, L"line 3"},
      {"0\nSECTION\n99999\n1\n", true, L"line 3"},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.data);
    DxfInput input(c.data);
    EXPECT_EQ(input.isDxf(), c.isDxf);
    if (!c.isDxf) continue;
    // Damage shows only on the way, and isBroken then tells it from an ordinary end. The place is
    // the line of the group code, even where its value is what is missing.
    while (input.next()) {
    }
    EXPECT_TRUE(input.isBroken());
    EXPECT_EQ(input.place(), c.place);
  }
}
