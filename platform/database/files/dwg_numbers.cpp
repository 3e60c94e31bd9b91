#include "database/files/dwg_numbers.h"

static constexpr std::pair<std::wstring_view, int> codePages[] = {{L"ANSI_1250", 28},
                                                                  {L"ANSI_1251", 29},
                                                                  {L"ANSI_1252", 30},
                                                                  {L"ANSI_1253", 32},
                                                                  {L"ANSI_1254", 33},
                                                                  {L"ANSI_1255", 34},
                                                                  {L"ANSI_1256", 35},
                                                                  {L"ANSI_1257", 36},
                                                                  {L"ANSI_874", 37},
                                                                  {L"ANSI_932", 38},
                                                                  {L"ANSI_936", 39},
                                                                  {L"ANSI_949", 40},
                                                                  {L"ANSI_950", 41},
                                                                  {L"ANSI_1361", 42},
                                                                  {L"ANSI_1258", 44},
                                                                  // Only old files of other programs have these.
                                                                  {L"ISO8859-1", 2},
                                                                  {L"ISO8859-2", 3},
                                                                  {L"ISO8859-3", 4},
                                                                  {L"ISO8859-4", 5},
                                                                  {L"ISO8859-5", 6},
                                                                  {L"ISO8859-6", 7},
                                                                  {L"ISO8859-7", 8},
                                                                  {L"ISO8859-8", 9},
                                                                  {L"ISO8859-9", 10},
                                                                  {L"DOS437", 11},
                                                                  {L"DOS850", 12},
                                                                  {L"DOS852", 13},
                                                                  {L"DOS855", 14},
                                                                  {L"DOS857", 15},
                                                                  {L"DOS860", 16},
                                                                  {L"DOS861", 17},
                                                                  {L"DOS863", 18},
                                                                  {L"DOS864", 19},
                                                                  {L"DOS865", 20},
                                                                  {L"DOS869", 21},
                                                                  {L"DOS932", 22},
                                                                  {L"MAC-ROMAN", 23},
                                                                  {L"BIG5", 24},
                                                                  {L"KSC5601", 25},
                                                                  {L"JOHAB", 26},
                                                                  {L"DOS866", 27},
                                                                  {L"GB2312", 31}};

int numberOfCodePage(std::wstring_view name) {
  for (auto [page, number] : codePages) {
    if (equalNoCase(name, page)) return number;
  }
  return 30;
}

std::wstring_view codePageOfNumber(int number) {
  const auto at = std::ranges::find(codePages, number, &std::pair<std::wstring_view, int>::second);
  return at == std::end(codePages) ? L"ANSI_1252" : at->first;
}

static constexpr int lineWeights[] = {0,  5,  9,  13, 15, 18,  20,  25,  30,  35,  40,  50,
                                      53, 60, 70, 80, 90, 100, 106, 120, 140, 158, 200, 211};
enum LineWeight { kWeightOfLayer = 29, kWeightOfBlock = 30, kUsualWeight = 31 };

int dwgLineWeight(int64_t hundredths) {
  if (hundredths < 0) return hundredths == -1 ? kWeightOfLayer : hundredths == -2 ? kWeightOfBlock : kUsualWeight;
  const auto last = std::end(lineWeights) - 1;
  return int(std::lower_bound(std::begin(lineWeights), last, hundredths) - std::begin(lineWeights));
}

int hundredthsOfLineWeight(int number) {
  if (size_t(number) < std::size(lineWeights)) return lineWeights[number];
  return number == kUsualWeight ? -3 : number == kWeightOfBlock ? -2 : -1;
}
