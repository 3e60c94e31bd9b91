/*
 * Checks the helpers behind prompts: matching of keywords, lists of layers and plot styles, names
 * for new styles, yes or no answers and numbers as text. Most tests call a helper directly and
 * compare what it returns. Only the yes or no test types input first, which the prompt then reads.
 * The test for plot styles writes its own tables to disk and switches the layout from one to the
 * next.
 */
#include <zlib.h>

#include "../editor/command_line.h"
#include "core/path.h"
#include "core/write_file.h"
#include "database/filer.h"
#include "database/layout.h"
#include "database/styles/layer_record.h"
#include "dimstyle/style_names.h"
#include "prompts/name_lists.h"
#include "prompts/number_text.h"
#include "prompts/prompts.h"
#include "services/folders.h"

using NamesAndNumbers = CommandLine;

TEST_F(NamesAndNumbers, ListsAndWords) {
  const OdArray<OdString> words{L"Color", L"Layer", L"LType"};
  // The result is an index into the list, or -1. Case does not matter, "la" is enough to tell
  // Layer from LType, and text longer than the keyword or a lone underscore matches nothing.
  EXPECT_EQ(matchKeywordPrefix(L"la", words), 1);
  EXPECT_EQ(matchKeywordPrefix(L"Layers", words), -1);
  EXPECT_EQ(matchKeywordPrefix(L"_", words), -1);
  // Empty parts are kept, also at the end: three commas give four parts.
  EXPECT_EQ(splitString(L"a,,b,", L","), (OdArray<OdString>{L"a", L"", L"b", L""}));
  ASSERT_EQ(getLayerNameList().size(), 1u);
  EXPECT_EQ(getLayerNameList()[0].name, L"0");
  EXPECT_EQ(getLayerNameList()[0].id, document->database()->clayer());
  EXPECT_EQ(collectPlotStyleNames().first(), getReservedStringCopy(L"normal"));
  EXPECT_EQ(nameOfObject(document->database()->clayer()), L"0");
  EXPECT_EQ(nameOfObject(document->database()->getLayerTableId()), L"");

  auto lights = std::make_unique<OdDbLayerTableRecord>();
  lights->setName(L"*ADSK_SYSTEM_LIGHTS");
  document->database()->getLayerTable(OdDb::kForWrite)->add(std::move(lights));
  EXPECT_EQ(getLayerNameList().size(), 1u) << "hidden layers are nobody's to choose";
}

TEST_F(NamesAndNumbers, NewStylesAreCopies) {
  const OdString copy = makeUniqueStyleName(L"Standard", StyleKind::kDimension);
  EXPECT_NE(copy, L"Standard");
  // "Standard" is taken, so the new name puts something in front of it; a free name such as "Mine"
  // comes back unchanged.
  EXPECT_TRUE(copy.ends_with(L"Standard"));
  EXPECT_EQ(makeUniqueStyleName(L"Mine", StyleKind::kDimension), L"Mine");
}

TEST_F(NamesAndNumbers, YesAndNoAsTexts) {
  const struct {
    const wchar_t* typed;
    bool byDefault, yes;
  } cases[] = {{L"__ye\n", false, true}, {L"yess N\n", true, false}, {L"\n", true, true},
               {L"_ \n", false, false},  {L"是\n", false, true},     {L"否\n", true, false}};
  for (const auto& c : cases) {
    // Starting from the opposite of the expected answer proves that askYesNo really sets the
    // value.
    bool yes = !c.yes;
    type(c.typed);
    // The file name has brackets of its own that look like choices, and there 否 stands for Y. Only
    // the last list may be used, or the final case would answer yes.
    EXPECT_EQ(askYesNo(L"\nReplace plan [N(Y)/否(Y)].pdf? [是(Y)/否(N)] <否>: ", c.byDefault, yes), RTNORM);
    EXPECT_EQ(yes, c.yes) << utf8(c.typed);
  }
}

TEST_F(NamesAndNumbers, NumbersHaveTheirZeros) {
  const TemporaryVariable zeros(L"DIMZIN", 8), unit(L"LUNITS", 2), precision(L"LUPREC", 2);
  // With DIMZIN at 8 trailing zeros would be dropped; these helpers keep them, and the last check
  // shows that the variable still has its value afterwards.
  EXPECT_EQ(formatDistanceDimzin1(0.5), L"0.50");
  EXPECT_EQ(formatLinearDistance(2), L"2.00");
  EXPECT_EQ(formatLinearDistance(1e11), L"1.00E+11");
  EXPECT_EQ(shortVariable(L"DIMZIN"), 8);
}

TEST_F(NamesAndNumbers, PlotStylesComeFromTheTableOfTheLayout) {
  OdString folder;
  kvedGetEnv(L"PrinterStyleSheetDir", folder);
  folder = SplitPahtUseSemicolon(folder).front();
  createFolder(folder);
  const std::string head = "PIAFILEVERSION_2.0,STBVER1,compress\r\npmzlibcodec" + std::string(12, 0);
  // Quoted values end with their line, so the brace in the first one opens nothing. The
  // description "name= and the name in the lineweight table must not be taken for styles either.
  const std::string text =
      "description=\"{\nplot_style{\n 0{\n  name=\"Normal\n  localized_name=\"Normal\n }\n"
      " 1{\n  name=\"Style 2\n  description=\"name=\n }\n 2{\n  name=\"Style 1\n }\n}\n"
      "custom_lineweight_table{\n 0{\n  name=\"no style\n }\n}\n";
  std::string packed(compressBound(text.size()), 0);
  uLongf size = packed.size();
  // The size goes in as the room available and comes back as the length used, so the rest of the
  // buffer is cut off below.
  compress(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(text.data()), text.size());
  writeFile(joinPath(folder, L"office.stb"), head + packed.substr(0, size));
  writeFile(joinPath(folder, L"damaged.stb"), head + packed.substr(0, size / 2));

  const auto useTable = [&](const wchar_t* name) {
    const auto layout = open<OdDbLayout>(document->database()->currentLayoutId(), OdDb::kForWrite);
    auto settings = layout->settings();
    settings.styleSheet = name;
    layout->setSettings(settings);
  };
  const OdString usual = getReservedStringCopy(L"Normal");
  useTable(L"office.stb");
  // "Normal" comes first and the others are sorted, though the file has Style 2 before Style 1.
  EXPECT_EQ(collectPlotStyleNames(), (OdArray<OdString>{usual, L"Style 1", L"Style 2"}));
  EXPECT_EQ(collectPlotStyleNamesWithBy(false), (OdArray<OdString>{L"Style 1", L"Style 2"}));
  EXPECT_TRUE(collectPlotStyleNamesWithBy(true).contains(L"ByBlock"));
  const OdDbObjectId chosen = plotStyleNamed(L"Style 1");  // from now on it is in the drawing
  // Asking again gives the same object, and a name that neither the table nor the drawing knows
  // gives a null id.
  EXPECT_TRUE(chosen && plotStyleNamed(L"Style 1") == chosen && !plotStyleNamed(L"Style 3"));
  EXPECT_TRUE(addPlotStyle(L"Style 3") && plotStyleNamed(L"Style 3")) << "one of another drawing";
  for (const wchar_t* name : {L"damaged.stb", L"missing.stb"}) {
    useTable(name);
    // If the table cannot be read, only the usual style is offered, even though Style 1 and Style
    // 3 are in the drawing by now.
    EXPECT_EQ(collectPlotStyleNames(), OdArray<OdString>{usual}) << utf8(name);
  }
}
