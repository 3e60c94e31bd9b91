// The kinds of named objects that can be renamed, and the rules for their names in the current drawing.
#pragma once
#include <optional>
#include <span>

#include "core/array.h"
#include "database/open.h"
#include "windows/resources.h"

class OdDbDatabase;

struct RenamableKind {
  const wchar_t* word;                                            // as the command line has it
  Text name;                                                      // as lists show it
  OdDbObjectId (OdDbDatabase::*table)() const;                    // where its names live: a table of records …
  OdDbObjectId (OdDbDatabase::*dictionary)(bool) const;           // … or a dictionary
  int oldName, newName, badName, missing, taken, fixed, fixedTo;  // the numbers of its texts

  bool isPlotStyle() const;
  bool has(const OdString& name) const;
  bool mayRename(const OdString& name) const;    // not one that the system or another drawing gave
  bool isValidName(const OdString& name) const;  // a stored one may be none
  OdArray<OdString> names() const;               // those that may be renamed, each once
  // The object, or the first of those that share the name. The new name is stored as it stands.
  OdResult rename(const OdString& from, const OdString& to, OdDbObjectId* renamed = nullptr) const;

  OdString askOldName() const { return text(oldName, L"\n输入旧%s名: "); }
  OdString askNewName() const { return text(newName, L"\n输入新%s名: "); }
  OdString saysBadName() const { return text(badName, L"%s名称无效。"); }
  OdString saysMissing(const OdString& which) const { return text(missing, L"\n找不到%s“%s”。", which); }
  OdString saysTaken(const OdString& which) const { return text(taken, L"\n%s (名为“%s”) 已存在。", which); }
  OdString saysFixed(const OdString& which) const { return text(fixed, L"无法重命名%s“%s”。", which); }
  OdString saysFixedTo(const OdString& from, const OdString& to) const {
    return text(fixedTo, L"\n无法将%s“%s”重命名为“%s”。", from, to);
  }

 private:
  template <class... A>
  OdString text(int number, const wchar_t* builtIn, const A&... names) const {
    const wchar_t* own = LoadString(number, L"");
    return *own ? formatText(own, names...) : formatText(builtIn, OdString(name), names...);
  }
};

std::span<const RenamableKind> renamableKinds();             // in the order of lists
const RenamableKind* renamableKind(std::wstring_view word);  // of the command line or of a list; null: none

// A plot style takes the name of one in the active plot style table that the drawing doesn't use yet. Nothing when that
// table can't be read.
std::optional<OdArray<OdString>> freePlotStyleNames();
void applyExtnamesCase(OdString& name);  // capitals with EXTNAMES 0

// All of -RENAME.
HostStatus renameAtCommandLine();
