// Mappings between the colours, weights, levels and line styles of design files and those of drawings. Users can save
// several mappings under different names, which are all stored in one file.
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
  bool isImport = true;  // import mappings use the design file's value as the key, export mappings the drawing's value
  bool isBuiltIn = false;  // isn't saved
  std::map<OdString, Entry> tables[kKinds];

  OdString keyOf(const Entry& entry) const { return OdString(isImport ? entry.dgn : entry.dwg).upper(); }
  bool add(Kind kind, const Entry& entry);  // returns false if the key exists already
  Entry* find(Kind kind, const OdString& source);
  const Entry* find(Kind kind, const OdString& source) const {
    return const_cast<MappingSetup*>(this)->find(kind, source);
  }
  void setImport(bool import);
};

class MappingSetups {
 public:
  std::vector<MappingSetup> setups;

  void load();  // loads saved mappings and adds the standard one
  bool save();  // shows a message and returns false on failure
  MappingSetup* find(const OdString& name);
  void remove(const OdString& name);
  std::vector<OdString> names(bool importOnly) const;  // sorted, starting with the standard one

 private:
  std::vector<OdString> sections_;
};

// Whether the text is "ByCell", "ByLevel" or a colour number from 0 to 255.
bool isDgnColorText(const OdString& text);
// Corresponding colour in a drawing: "ByBlock", "ByLayer" or the same number.
OdString dgnEquivalent(const OdString& dgnColor);
std::optional<OdCmColor> mappedColor(const OdString& text);
OdString textOfMappedColor(const OdCmColor& color, bool forImport);
// Lineweight in hundredths of a millimetre, -1 for ByLayer or -2 for ByBlock.
std::optional<int> mappedLineweight(const OdString& text);
OdString shownLineweight(int weight);
OdString defaultLinetypeForLineStyle(const OdString& style);
