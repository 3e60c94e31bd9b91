// What a drawing keeps beside its objects: settings by name, with the values of a new drawing.
#pragma once
#include "core/resbuf.h"
#include "database/filer.h"

enum class HeaderKind : uint8_t {
  kShort,
  kReal,
  kText,
  kPoint,  // two or three coordinates
  kColor,  // BYLAYER, BYBLOCK, an index, or "r,g,b"
  kLayer,  // and what follows: a reference, given by the name of the object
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
int findHeaderVariable(std::wstring_view name);        // its place in the list, or -1; case ignored

// Where the header of DXF files holds a value, in their order. Other values stand there, too.
struct DxfHeaderRow {
  std::wstring_view name;
  int group;
  OdDb::DwgVersion since, last;
  bool isHeldBy(OdDb::DwgVersion version) const { return since <= version && version <= last; }
};
const std::vector<DxfHeaderRow>& dxfHeaderRows();
