#include "linetype/loaded_linetypes.h"

#include "core/shown_path.h"
#include "core/variables.h"
#include "core/wildcards.h"
#include "database/database.h"
#include "database/styles/linetype_file.h"
#include "database/symbol_names.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/output.h"
#include "linetype/loaded_shapes.h"
#include "prompts/name_lists.h"
#include "prompts/text_table.h"
#include "windows/resources.h"

static constexpr Text listHeading{22596, L"\nByLayer、ByBlock 或已加载的一种线型:\n"};
static constexpr Text columns{22597, L"\n      名称              说明\n---------------- ------------------  "};
static constexpr Text noneFound{22595, L"未找到匹配的线型名。\n"}, fromReference{22591, L"外部依赖: "};
static constexpr Text badDefinition{2261102, L"%s 定义错误 (行号 %d, 文件 %s: %s)"};

// In the order of LinetypeFault::Kind, from kNotAligned.
static constexpr Text faults[] = {{2261113, L"无效的对齐代码。"},
                                  {2261114, L"不能以逗号结尾。"},
                                  {2261104, L"以逗号分隔的项不能为空。"},
                                  {2261115, L"不能首先定义形或文字。"},
                                  {2261116, L"文字定义中同一行上缺少右括号。"},
                                  {2261117, L"文字或行定义不能为空。"},
                                  {2261118, L"无效数值或错误顺序。"},
                                  {2261119, L"第一个点划定义不能为负。"},
                                  {2261120, L"线型图案错误。点 (零) 不能相邻。"},
                                  {2261121, L"点划定义必须从 2 到 12。"},
                                  {2261105, L"形文件 %s 无效。"},
                                  {2261106, L"形名 %s 无效。"},
                                  {2261107, L"文字字符串后缺少引号。"},
                                  {2261108, L"文字样式名 %s 无效。"},
                                  {2261109, L"定义中 %s 后应当有等号"},
                                  {2261110, L"定义中 %s 后的数值不正确"},
                                  {2261111, L"定义中缺少包含 R、A、S、X 或 Y"},
                                  {2261112, L"定义中等号前只能包含 R、A、S、X 或 Y"}};

static Opened<OdDbSymbolTable> linetypes(OdDb::OpenMode mode = OdDb::kForRead) {
  return curDatabase()->getSymbolTable(curDatabase()->getLinetypeTableId(), mode);
}

OdDbObjectId loadedLinetype(const OdString& name) {
  OdDbDatabase* database = curDatabase();
  if (const OdDbObjectId id = linetypes()->getAt(name)) return id;
  if (name.left(5).upper() == L"ACAD_") {
    if (const OdDbObjectId id = linetypes()->getAt(L"TARN_" + name.mid(5))) return id;
  }
  database->loadLineTypeFile(name, database->measurement() ? L"acadiso.lin" : L"acad.lin");
  return linetypes()->getAt(name);
}

OdArray<OdString> linetypePatterns(const OdString& typed) {
  OdArray<OdString> patterns;
  for (OdString& piece : splitString(typed, L",")) {
    if (!piece.trim().empty()) patterns.append(piece == L"~" ? OdString(L"*") : piece);
  }
  return patterns;
}

bool matchesAny(const OdString& name, const OdArray<OdString>& patterns) {
  return std::any_of(patterns.begin(), patterns.end(), [&](const OdString& p) { return kvutWcMatchEx(name, p); });
}

void listLinetypes(const OdString& typed) {
  const OdArray<OdString> patterns = linetypePatterns(typed.empty() ? OdString(L"*") : typed);
  std::map<OdString, OdString, SortsBefore> found;
  for (OdDbObjectId id : linetypes()->newIterator()) {
    const auto linetype = open<OdDbLinetypeTableRecord>(id);
    const OdString& name = linetype->getName();
    if (symbol::isByLayerName(name) || symbol::isByBlockName(name) || !matchesAny(name, patterns)) continue;
    OdString& description = found[name] = linetype->comments();
    if (linetype->isDependent())
      description += L" " + OdString(fromReference) + L"\"" + name.left(int(name.find(L'|'))) + L"\"";
  }
  std::vector<std::vector<OdString>> rows;
  for (const auto& [name, description] : found) rows.push_back({L"\"" + name + L"\"", description});
  const TextTable table(columns, rows);
  kvutPrintf(listHeading);
  kvutPrintf(L"%s", table.heading);
  for (const OdString& line : table.lines) kvutPrintf(L"%s\n", line);
  if (found.empty()) kvutPrintf(noneFound);
}

OdString faultOf(const OdString& pattern) {
  const LinetypeFault fault = checkPattern(pattern, *curDatabase());
  return fault.kind ? formatText(faults[fault.kind - 1], fault.part) : OdString();
}

OdString faultOf(const LinetypeDefinition& definition, const OdString& file) {
  const OdString fault = faultOf(definition.pattern);
  return fault.empty() ? fault : formatText(badDefinition, definition.name, definition.line, shownPath(file), fault);
}

// A shape file that can't be found may lie elsewhere: the user is asked for it.
static std::unique_ptr<OdDbLinetypeTableRecord> makeWithShapes(LinetypeDefinition definition) {
  for (;;) {
    LinetypeFault fault;
    auto made = makeLinetype(definition, *curDatabase(), &fault);
    const bool asks = shortVariable(L"FILEDIA", 1) && !lmutads::isCalledLispOrArx();
    if (made || fault.kind != LinetypeFault::kShapeFile || fault.part.empty() || !asks) return made;
    OdString path = fault.part;
    if (!chooseShapeFile(path) || equalNoCase(path, fault.part)) return nullptr;
    definition.pattern.replace(fault.part, withExtension(path, L".shx"));
  }
}

OdString loadLinetype(const LinetypeDefinition& definition, const OdString& file) {
  auto made = makeWithShapes(definition);
  if (!made) return faultOf(definition, file);
  auto table = linetypes(OdDb::kForWrite);
  if (auto present = open<OdDbLinetypeTableRecord>(table->getAt(definition.name), OdDb::kForWrite)) {
    made->setName(present->getName());
    present->copyFrom(made.get());
  } else {
    table->add(std::move(made));
  }
  return {};
}
