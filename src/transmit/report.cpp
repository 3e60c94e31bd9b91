#include "transmit/report.h"

#include <ctime>

#include "core/file_time.h"
#include "core/shown_path.h"
#include "core/variables.h"
#include "services/folders.h"
#include "windows/resources.h"

namespace {

constexpr Text title{26300, L"传递报告:\n\r\n\r"}, created{26301, L"由 %s 电子传递 %s 创建。\n\r\n\r"},
    willReplace{26302, L"%s文件将被新的 传递 软件包文件替换。\n\r\n\r"},
    isNumbered{26303, L"新的 传递 文件将被命名为%s，因为在此位置发现一个同名文件。\n\r\n\r"},
    drawings{26304, L"图形:\n\r"}, basedOn{26305, L"这是基于 %s 的传递。\n\r\n\r"},
    basedOnSeveral{264217, L"这是基于多个图形的传递。\n\r\n\r"}, notes{26306, L"说明:\n\r"},
    filesHeading{26307, L"文件:\n\r"}, source{26325, L"\n\r源图形:\n\r"},
    references{26326, L"\n\r%s 图形 (外部) 参照:\n\r"}, referenceEnding{26327, L" 参照:\n\r"},
    addPlotters{264228, L"请添加正确的自定义PC3文件。\n\n"}, notIncluded{26328, L"\n\r传递中不包括下列文件:\n\r"},
    notFound{26329, L"\n\r下列文件无法定位:\n\r"}, conversion{26308, L"\n\r转换:\n\r"},
    keepsVersion{264249,
                 L"由 R12 或更早版本生成的任何图形文件都将转换为 2013 "
                 L"格式，以便删除外部参照和图像路径。\n\r\n\r"},
    converted{26309, L"所有图形文件都被转换为 %s 格式。\n\r\n\r"}, distribution{26310, L"分发说明:\n\r\n\r"};
constexpr Text fontAlt{26323, L"%s 变量 FONTALT 被设置为:\n\r"},
    fontAltNote{26324,
                L"请确保在打开任何图形之前，FONTALT "
                L"变量被设置为此文件或等价文件。所有使用了缺少的字体的文字样式都自动设置为此字体。\n\r\n\r"};

struct Note {
  int kind;
  Text heading, text;
};
constexpr Note distributionNotes[] = {
    {PackageFile::kReference,
     {26311, L".DWG 外部参照文件:\n\r"},
     {26312,
      L"可能存在外部参照路径。请确保这些路径有效，或者根图形使用了正确的参照。电子传递不包括外部参照所需文件，除非根图"
      L"形也需要它们。特别是，根图形不使用的打印样式表和覆盖外部参数都被忽略。\n\r\n\r"}},
    {PackageFile::kImage,
     {26313, L"光栅图像文件:\n\r"},
     {26314, L"对光栅图像的参照中存在路径。请确保这些路径有效，或者根图形使用了正确的参照。\n\r\n\r"}},
    {PackageFile::kTexture,
     {264261, L"材质纹理文件:\n\r"},
     {264262, L"请将这些文件复制到 %s 纹理贴图搜索路径目录。\n\r\n\r"}},
    {PackageFile::kDgn,
     {264224, L"DGN 参考底图文件:\n\r"},
     {264225, L"DGN 参考底图文件的参照上可能存在路径。请确保这些路径有效，或根图形使用了正确的参照。\n\r\n\r"}},
    {PackageFile::kDwf,
     {264226, L"DWF 参考底图文件:\n\r"},
     {264227, L"DWF 参考底图文件的参照上可能存在路径。请确保这些路径有效，或根图形使用了正确的参照。\n\r\n\r"}},
    {PackageFile::kPdf,
     {264222, L"PDF 参考底图文件:\n\r"},
     {264223, L"对pdf的参照中存在路径。请确保这些路径有效，或者根图形使用了正确的参照。\n\r\n\r"}},
    {PackageFile::kWebFile,
     {264263, L"光域网文件:\n\r"},
     {264264, L"请将这些文件复制到 %s 光域网文件搜索路径目录中。\n\r\n\r"}},
    {PackageFile::kShapeFont,
     {26315, L".SHX 字体:\n\r"},
     {26316,
      L"请将这些字体复制到 %s Fonts 目录中，并与字体的生产商核对分发权限。随 %s 提供的字体是可免费分发的。\n\r\n\r"}},
    {PackageFile::kOutlineFont,
     {26317, L".TTF 字体:\n\r"},
     {26318,
      L"TTF "
      L"字体需要在操作系统中注册。要注册字体请将字体文件复制到系统的字体文件夹中，或使用控制面板中的字体应用程序。请与"
      L"字体的生产商核对分发权限。随 %s 提供的字体是可免费分发的。\n\r\n\r"}},
    {PackageFile::kPlotter,
     {26319, L".PC3 打印机配置文件:\n\r"},
     {26320, L"请将这些文件复制到 %s 打印机配置搜索路径目录中。\n\r\n\r"}},
    {PackageFile::kPlotStyle,
     {26321, L".CTB/.STB 打印样式表:\n\r"},
     {26322, L"请将这些文件复制到 %s 打印样式表搜索路径目录中。\n\r\n\r"}}};

// "site\plan.dwg"
OdString shortPath(const PackageFile& file) {
  if (file.kind == PackageFile::kFontMap) return file.name();
  if (file.kind == PackageFile::kPlotStyle || file.kind == PackageFile::kPlotter) return L"PlotCfgs\\" + file.name();
  const OdString folder = fileName(folderOf(file.path));
  return folder.empty() ? file.name() : OdString(folder + L"\\" + file.name());
}

OdString headingFor(const PackageFile& file) {
  if (file.kind == PackageFile::kDrawing) return source;
  if (file.kind == PackageFile::kReference) return formatText(references, productName());
  return L"\n\r" + file.type + OdString(referenceEnding);
}

}  // namespace

std::vector<ReportLine> transmittalReport(const PackageFiles& files, const TransmittalSetup& setup,
                                          const ReportSubject& subject) {
  std::vector<ReportLine> lines;
  const auto heading = [&](const OdString& text) { lines.push_back({text, true}); };
  const auto plain = [&](const OdString& text) { lines.push_back({text, false}); };
  heading(title);
  plain(formatText(created, productName(), reportTime()));
  if (subject.isReplaced) plain(formatText(willReplace, shownPath(subject.package)));
  if (subject.isRenamed) plain(formatText(isNumbered, fileName(subject.package)));
  const auto isDrawing = [](const auto& file) { return file->kind == PackageFile::kDrawing; };
  heading(drawings);
  plain(std::ranges::count_if(files.roots, isDrawing) > 1 ? OdString(basedOnSeveral)
                                                          : formatText(basedOn, fileName(subject.drawing)));
  if (const OdString typed = OdString(subject.notes).trim(); !typed.empty()) heading(notes), plain(typed + L"\n\r\n\r");

  heading(filesHeading);
  std::vector<PackageFile*> sent = files.listed(setup);
  std::erase_if(sent, [](const PackageFile* file) { return !file->isChecked; });
  int present = 0;
  std::vector<std::pair<OdString, std::vector<const PackageFile*>>> groups;
  constexpr int order[] = {PackageFile::kDrawing,     PackageFile::kReference, PackageFile::kDataLink,
                           PackageFile::kWebFile,     PackageFile::kFontMap,   PackageFile::kDwf,
                           PackageFile::kPdf,         PackageFile::kDgn,       PackageFile::kShapeFont,
                           PackageFile::kOutlineFont, PackageFile::kTexture,   PackageFile::kImage,
                           PackageFile::kPlotStyle,   PackageFile::kPlotter,   PackageFile::kOther};
  for (int kind : order) {
    for (const PackageFile* file : sent) {
      if (file->kind != kind) continue;
      const OdString text = headingFor(*file);
      auto group = std::ranges::find(groups, text, [](const auto& one) { return one.first; });
      if (group == groups.end()) group = groups.insert(group, {text, {}});
      group->second.push_back(file);
      present |= kind;
    }
  }
  for (const auto& [text, listed] : groups) {
    heading(text);
    for (const PackageFile* file : listed) plain(formatText(L"\t%s\n\r", shortPath(*file)));
  }
  const auto listOthers = [&](const OdString& text, auto counts) {
    std::set<OdString> listed;
    for (const PackageFile* file : files.all()) {
      if (!counts(*file) || !listed.insert(OdString(file->path).upper()).second) continue;
      if (listed.size() == 1) heading(text);
      plain(formatText(L"\t%s\n\r", file->isFound ? shortPath(*file) : file->name()));
    }
  };
  std::set<OdString> comingAlong;  // in capitals
  for (const PackageFile* file : files.included(setup)) comingAlong.insert(OdString(file->path).upper());
  const auto isLeftOut = [&](const PackageFile& file) {
    return file.isFound && !comingAlong.contains(OdString(file.path).upper());
  };
  if (subject.hasSetup) listOthers(notIncluded, isLeftOut);
  if (files.hasLayoutWithoutPlotter) heading(addPlotters);
  listOthers(notFound,
             [&](const PackageFile& file) { return !file.isFound && (setup.includesFonts || !file.isFont()); });

  heading(conversion);
  const int format = std::clamp(setup.drawingFormat, 0, int(std::size(transmittalVersions)));
  plain(format ? formatText(converted, transmittalVersions[format - 1].name) : OdString(keepsVersion));
  heading(distribution);
  if (!subject.hasSetup) {
    addNotes(lines, present & ~(PackageFile::kShapeFont | PackageFile::kOutlineFont));
    return lines;
  }
  addNotes(lines, present);
  OdString other;
  lmutads::getVar(L"FONTALT", other);
  heading(formatText(fontAlt, productName()));
  plain(shownPath(joinPath(joinPath(kvutGetTarnAppDir(), L"Fonts"), other)) + L"\n\r\n\r");
  plain(fontAltNote);
  return lines;
}

OdString reportTime() {
  const std::tm time = localTime(std::time(nullptr));
  return formatText(L"%04d-%02d-%02d,%02d:%02d", time.tm_year + 1900, time.tm_mon + 1, time.tm_mday, time.tm_hour,
                    time.tm_min);
}

void addNotes(std::vector<ReportLine>& lines, int kinds) {
  for (const Note& note : distributionNotes) {
    if (!(kinds & note.kind)) continue;
    lines.push_back({note.heading, true});
    lines.push_back({formatText(note.text, productName(), productName()), false});
  }
}

// One empty line at most between two lines of text.
std::string reportText(const std::vector<ReportLine>& lines) {
  OdString all;
  for (const ReportLine& line : lines) {
    for (wchar_t c : line.text)
      if (c != L'\r' && !(c == L'\n' && all.ends_with(L"\n\n"))) all += c;
    if (!all.ends_with(L'\n')) all += L'\n';
  }
  all.replace(L"\n", L"\r\n");
  return utf8(all);
}

OdString reportFileName(const OdString& drawing) { return fileName(withoutExtension(drawing)) + L".txt"; }
