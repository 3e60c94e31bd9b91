// Base class for the pages of the dimension style editor. All pages edit the same style and update a preview.
#pragma once
#include "controls/entity_preview.h"
#include "controls/live_page.h"
#include "core/translation.h"
#include "dimstyle/edited_style.h"

class StylePage : public LivePage {
 public:
  explicit StylePage(EditedStyle& style)
      : style_(style), use_(dimStyleUse(style.name)), preview_(object<CKvUiPreviewStatic>(3041)) {}

 protected:
  // Connect a control to a variable of the style.
  Access<double> real(Dim which) { return variable<double>(which); }
  Access<int> whole(Dim which) { return variable<int>(which); }
  Access<bool> flag(Dim which) { return variable<bool, int>(which); }
  Access<OdString> words(Dim which) { return variable<OdString>(which); }
  Access<OdCmColor> colorOf(Dim which) { return variable<OdCmColor>(which); }
  Access<OdDbObjectId> idOf(Dim which) { return variable<OdDbObjectId>(which); }

  // Assigns consecutive values to the entries, starting with `first`.
  static std::function<std::vector<Entry>()> named(std::initializer_list<Text> texts, int first = 0);
  enum { kWindowsDesktop = 6 };                    // DIMLUNIT has one more value than LUNITS
  static std::vector<Entry> precisions(int unit);  // `unit` is a value of DIMLUNIT
  static int linearUnit(int alternateUnit);        // converts DIMALTU, which has separate values for stacked fractions
  static std::vector<Entry> angularPrecisions(int unit);
  // Edits for the prefix and suffix in one variable, where `mark` stands for the value: "about <> mm".
  void affixes(Dim which, const OdString& mark, int prefixEdit, int suffixEdit);
  // Check boxes to suppress leading and trailing zeros, zero feet and zero inches.
  struct ZeroBoxes {
    int leading, trailing, feet, inches;
  };
  void zeros(Dim which, const ZeroBoxes& boxes);
  void enableZeros(const ZeroBoxes& boxes, int unit, bool on) const;

  // Disables controls that don't apply to these types of dimensions.
  void unused(std::initializer_list<DimStyleUse> uses, std::initializer_list<int> ids);
  void enable(std::initializer_list<int> ids, bool on) const;
  virtual void enableControls() {}
  void allShown() override;

  const OdDbDimStyleTableRecord& values() const { return style_.values; }
  EditedStyle& style_;
  const DimStyleUse use_;

 private:
  template <class T, class Stored = T>
  Access<T> variable(Dim which) {
    return {[this, which] { return T(std::get<Stored>(style_.values.value(which))); },
            [this, which](const T& value) { style_.values.setValue(which, DimensionValue(Stored(value))); }};
  }
  CKvUiPreviewStatic& preview_;
  std::vector<int> unused_;
};

std::unique_ptr<StylePage> makeLinesPage(EditedStyle& style);
std::unique_ptr<StylePage> makeArrowsPage(EditedStyle& style);
std::unique_ptr<StylePage> makeTextPage(EditedStyle& style);
std::unique_ptr<StylePage> makeFitPage(EditedStyle& style);
std::unique_ptr<StylePage> makePrimaryUnitsPage(EditedStyle& style);
std::unique_ptr<StylePage> makeAlternateUnitsPage(EditedStyle& style);
std::unique_ptr<StylePage> makeTolerancesPage(EditedStyle& style);
