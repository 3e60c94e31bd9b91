/*
 * Checks the two limits of the XML reader: how deep elements may nest, and how large the tree may
 * grow.
 */
#include "packages/xml.h"

static std::string nested(int levels) {
  std::string text;
  for (int i = 0; i < levels; ++i) text += "<a>";
  for (int i = 0; i < levels; ++i) text += "</a>";
  return text;
}

TEST(Xml, EndlessNestingIsRefused) {
  EXPECT_TRUE(xmlFromText(nested(400)));
  EXPECT_FALSE(xmlFromText(nested(200000)));
}

TEST(Xml, TreesOfMoreThanMemoryHoldsAreRefused) {
  std::string text = "<a>";
  for (size_t i = 0; i < mostMarks; ++i) text += "<b/>";
  EXPECT_FALSE(xmlFromText(text + "</a>"));
  // As many equals signs within a value or text must not count against that limit.
  const std::string signs(mostMarks, '=');  // no attributes
  EXPECT_TRUE(xmlFromText("<a b=\"" + signs + "'\">" + signs + "</a>"));
}
