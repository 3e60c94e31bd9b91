// How colours, weights, levels and line styles of design files correspond to those of drawings. Users keep such setups
// by name, in one file.
#pragma once
#include <map>
#include <optional>

#include "core/color.h"

struct MappingSetup {
  enum Kind { kLinetypes, kLineweights, kLayers, kColors, kKinds };
  struct Entry {
    OdString dgn, dwg;
  };

  OdString name, description;
  bool isImport = true;    // keyed by the side of the design file; else by that of the drawing
  bool isBuiltIn = false;  // never written
  std::map<OdString, Entry> tables[kKinds];

  OdString keyOf(const Entry& entry) const { return OdString(isImport ? entry.dgn : entry.dwg).upper(); }
  bool add(Kind kind, const Entry& entry);  // false: the key is there already
  Entry* find(Kind kind, const OdString& source);
  const Entry* find(Kind kind, const OdString& source) const {
    return const_cast<MappingSetup*>(this)->find(kind, source);
  }
  void setImport(bool import);
};

class MappingSetups {
 public:
  std::vector<MappingSetup> setups;

  void load();  // the user's, then the standard one
  bool save();  // else it is told
  MappingSetup* find(const OdString& name);
  void remove(const OdString& name);
  std::vector<OdString> names(bool importOnly) const;  // the standard one first, the others in order

 private:
  std::vector<OdString> sections_;
};

// "ByCell", "ByLevel" or a colour number from 0 to 255, without anything around it.
bool isDgnColorText(const OdString& text);
OdString dgnEquivalent(const OdString& dgnColor);  // as a colour of drawings: "ByBlock", "ByLayer", the number
std::optional<OdCmColor> mappedColor(const OdString& text);
OdString textOfMappedColor(const OdCmColor& color, bool forImport);
// Hundredths of a millimetre, -1 ByLayer, -2 ByBlock.
std::optional<int> mappedLineweight(const OdString& text);
OdString shownLineweight(int weight);
OdString defaultLinetypeForLineStyle(const OdString& style);
