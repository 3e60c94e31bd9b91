// Shared by the layer tools: picks objects to use their layer, at the chosen nesting level in blocks, and stores the
// settings of the tools.
#pragma once
#include <functional>
#include <initializer_list>

#include "core/translation.h"
#include "editor/pick_object.h"

// Which object determines the layer if it is in a block: the reference in the current space, the reference that
// contains the object, or the object itself.
enum BlockNesting { kOutermost = 0, kInBlock = 1, kInnermost = 2 };
bool isExternalReference(OdDbObjectId entity);
// False for dimensions and tables: they are drawn as blocks, but are single objects for the user.
bool isInsertedBlock(OdDbObjectId entity);

// Returns the layer name of an object. If it is a hidden layer, as for lights, shows a message and returns false.
bool takeLayerName(OdDbObjectId object, OdString& name);

// Integer setting of a layer tool from 0 to `last`, stored in the user profile.
struct LayerToolSetting {
  const wchar_t* name;
  int last, whenMissing, whenInvalid;

  bool isKept() const;
  int get() const;
  void set(int value) const;
};

// Asks for a new value; Enter keeps the current one. `values` are in the order of the keywords, `labels` are indexed by
// value.
HostStatus askSetting(const LayerToolSetting& setting, const Text& prompt, Keywords words,
                      std::initializer_list<int> values, std::initializer_list<Text> labels);

// Repeats picking objects until Enter, Esc, or a callback returns false.
struct LayerPicks {
  const Text& prompt;
  Keywords options;
  const LayerToolSetting& nesting;
  const Text& missed;
};
void pickObjectsForLayer(const LayerPicks& picks, const std::function<bool(OdDbObjectId)>& onObject,
                         const std::function<bool()>& onOption);
