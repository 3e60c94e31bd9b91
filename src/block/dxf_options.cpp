#include "block/dxf_options.h"

#include "editor/output.h"
#include "prompts/prompts.h"
#include "windows/resources.h"

namespace {

constexpr Text askPrecision{26257, L"\n输入精度的小数位数 (0 到 16) 或 [二进制(B)/预览(P)] <16>: "};
constexpr Keywords precisionOptions{35087, L"Binary Preview _Binary Preview"};
constexpr Text isImprecise{26258, L"\n警告: 指定的 DXF 文件的精度太低，可能导致图形精度丢失。"};
constexpr Text askPreview{26259, L"\n是否保存缩略图预览图像？[是(Y)/否(N)] <是>: "};
constexpr Text badPrecision{26261, L"\n需要 0 和 16 之间的整数, 或选项关键字。"};
constexpr Text settings{26272, L"\n当前 DXF 设置: 精度= %d 格式= "};
constexpr Text withPreview{26273, L" 预览= 是 "}, withoutPreview{26274, L" 预览= 否 "};
constexpr Text r12{26279, L"版本= R12"}, v2000{26278, L"版本= 2000"}, v2004{26277, L"版本= 2004"};
constexpr Text v2007{26276, L"版本= 2007"}, v2010{26275, L"版本= 2010"}, later{26366, L"版本"};

OdString versionText(OdDb::DwgVersion version) {
  switch (version) {
    case OdDb::kR12:
      return r12;
    case OdDb::k2000:
      return v2000;
    case OdDb::k2004:
      return v2004;
    case OdDb::k2007:
      return v2007;
    case OdDb::k2010:
      return v2010;
    default:
      return OdString(later) + (version == OdDb::k2013 ? L"= 2013" : L"= 2018");
  }
}

}  // namespace

OdString formatSaveFormatName(const WblockSaveOptions& options) {
  const bool isBinary = options.precision < 0;
  return formatText(settings, isBinary ? 16 : options.precision) + (isBinary ? L"BINARY" : L"ASCII") +
         OdString(options.thumbnail ? withPreview : withoutPreview) + versionText(options.version);
}

HostStatus askDxfOptions(WblockSaveOptions& options) {
  enum { kBinary = 1, kPreview };
  kvedPrompt(formatSaveFormatName(options));
  for (;;) {
    int decimals = 16;
    kvedInitGet(kAnyText, precisionOptions);
    const HostStatus status = kvedGetInt(askPrecision, decimals);
    if (status == RTCAN) return RTCAN;
    if (status == RTNONE) return RTNORM;
    const int option = status == RTKWORD ? chosenKeyword(precisionOptions) : 0;
    if (option == kBinary) return options.precision = -1, RTNORM;
    if (option == kPreview) {
      if (askYesNo(askPreview, true, options.thumbnail) == RTCAN) return RTCAN;
    } else if (status == RTNORM && decimals >= 0 && decimals <= 16) {
      if (decimals < 16) kvutPrintf(isImprecise);
      return options.precision = decimals, RTNORM;
    } else {
      kvutPrintf(badPrecision);
    }
  }
}
