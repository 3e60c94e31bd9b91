// What the layer tools share: an object picked for its layer, at the level of blocks that the user wants, and their
// settings.
#pragma once
#include <functional>
#include <initializer_list>

#include "core/translation.h"
#include "editor/pick_object.h"

// What counts of an object inside blocks: the reference in the current space, the one that holds it, or itself.
enum BlockNesting { kOutermost = 0, kInBlock = 1, kInnermost = 2 };
bool isExternalReference(OdDbObjectId entity);
// Dimensions and tables are drawn by blocks, too, but count as single objects.
bool isInsertedBlock(OdDbObjectId entity);

// The name of the layer that a picked object stands for. Where the system hides that layer, as it does for lights, the
// user is told and it is false.
bool takeLayerName(OdDbObjectId object, OdString& name);

// A choice that a tool keeps in the user's settings: 0 to `last`.
struct LayerToolSetting {
  const wchar_t* name;
  int last, whenMissing, whenInvalid;

  bool isKept() const;
  int get() const;
  void set(int value) const;
};

// Asks for a new value; the prompt shows the present one, and Enter keeps it. The values stand in the order of the
// keywords, the labels in the order of the values.
HostStatus askSetting(const LayerToolSetting& setting, const Text& prompt, Keywords words,
                      std::initializer_list<int> values, std::initializer_list<Text> labels);

// Picks one object after another until Enter, Esc, or a function that gives back false.
struct LayerPicks {
  const Text& prompt;
  Keywords options;
  const LayerToolSetting& nesting;
  const Text& missed;
};
void pickObjectsForLayer(const LayerPicks& picks, const std::function<bool(OdDbObjectId)>& onObject,
                         const std::function<bool()>& onOption);
