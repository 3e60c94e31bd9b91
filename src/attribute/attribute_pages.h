// Pages of dialogs that change how an attribute looks, or its definition. Every change counts at once.
#pragma once
#include "controls/live_page.h"
#include "entities/text.h"

// What the pages of one dialog work on: a free copy.
struct EditedAttribute {
  std::unique_ptr<OdDbText> text;  // an attribute or a definition; null: there is none
  std::function<void()> changed;   // called after each change
  OdDbObjectId reference{};        // that it belongs to; null: it is a definition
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
  bool fitsStyle() const;          // otherwise a message has told why not
  bool blockIsAnnotative = false;  // then its attributes aren't for themselves

 private:
  void allShown() override;
  void tellWrong(int edit) override;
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
