// Property rows for the geometry that a section generates.
#pragma once
#include "controls/live_rows.h"
#include "solids/section_settings.h"

class SectionRows final : public LiveRows {
 public:
  SectionRows(CPropTree& list, CWnd& dialog) : LiveRows(list), dialog_(dialog) {}
  void show(OdDbSectionSettings& settings, int type);

 private:
  using Look = OdDbSectionSettings::Look;
  struct Place {
    int geometry = 0;
    Look look() const { return settings->look(type, geometry); }
    OdDbSectionSettings* settings = nullptr;
    int type = 0;
  };
  void change(const std::function<void(Look&)>& edit, const Place& at) const;
  void addGeometry(const Place& at);
  void common(const Place& at);
  void hatch(const Place& at);
  void yesNo(const OdString& name, const Place& at, bool Look::*part);
  void number(const OdString& name, const Place& at, double Look::*part, bool isEditable = true);
  void share(const OdString& name, const Place& at, int Look::*part);
  void layer(const Place& at);

  CWnd& dialog_;
};
