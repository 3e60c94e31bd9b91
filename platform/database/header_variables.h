// The header variables of drawings, with their types and defaults.
#pragma once
#include "core/resbuf.h"
#include "database/filer.h"

enum class HeaderKind : uint8_t {
  kShort,
  kReal,
  kText,
  kPoint,  // two or three coordinates
  kColor,  // BYLAYER, BYBLOCK, an index, or "r,g,b"
  kLayer,  // this and the following: references, given by object name
  kLinetype,
  kTextStyle,
  kDimStyle,
  kMlineStyle,
  kMLeaderStyle,
  kTableStyle,
  kMaterial,
  kVisualStyle,
  kUcs,
};

struct HeaderVariable {
  const wchar_t* name;
  HeaderKind kind;
  const wchar_t* initial;
  bool isReference() const { return kind >= HeaderKind::kLayer; }
};

const std::vector<HeaderVariable>& headerVariables();  // in the order of files
int findHeaderVariable(std::wstring_view name);        // index in the list, or -1; case-insensitive

// DXF header variables in the order of the file, with their group and versions. Also includes some that aren't header
// variables of the drawing.
struct DxfHeaderRow {
  std::wstring_view name;
  int group;
  OdDb::DwgVersion since, last;
  bool isHeldBy(OdDb::DwgVersion version) const { return since <= version && version <= last; }
};
const std::vector<DxfHeaderRow>& dxfHeaderRows();
