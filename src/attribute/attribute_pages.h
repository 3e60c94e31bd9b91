// Dialog pages that edit the text and object properties of an attribute or attribute definition. Changes are applied
// immediately.
#pragma once
#include "controls/live_page.h"
#include "entities/text.h"

// The attribute that all pages of a dialog edit: a copy that isn't in the drawing.
struct EditedAttribute {
  std::unique_ptr<OdDbText> text;  // attribute or definition; null if there is none
  std::function<void()> changed;   // called after each change
  OdDbObjectId reference{};        // owner of the attribute; null for a definition
};

struct TextPageControls {
  int style, justification, height, rotation, widthFactor, oblique, boundaryWidth;
  int backwards, upsideDown, annotative;
};
class AttributeTextPage final : public LivePage {
 public:
  enum Of { kReference, kDefinition };
  AttributeTextPage(const TextPageControls& controls, EditedAttribute& edited, bool& isAnnotative, Of of = kReference);
  using LivePage::showAll;
  bool fitsStyle() const;          // shows a message and returns false if the style doesn't allow the justification
  bool blockIsAnnotative = false;  // if set, single attributes can't be made annotative

 private:
  void allShown() override;
  void showError(int edit) override;
  OdDbText& text() const { return *edited_.text; }
  void changeLines(const std::function<void(class OdDbMText&)>& change);
  void useStyle(int index);
  void justify(int index);

  const TextPageControls controls_;
  EditedAttribute& edited_;
  bool& isAnnotative_;
  const Of of_;
  OdDbObjectIdArray styles_;
};

struct PropertiesPageControls {
  int layer, linetype, color, lineweight, plotStyle;
};
class AttributePropertiesPage final : public LivePage {
 public:
  AttributePropertiesPage(const PropertiesPageControls& controls, EditedAttribute& edited);
  using LivePage::showAll;

 private:
  void allShown() override;
  const PropertiesPageControls controls_;
  OdDbObjectIdArray layers_;
};
