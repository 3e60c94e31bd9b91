// A dimension style.
#pragma once
#include "database/styles/dimension_settings.h"
#include "database/symbol_tables.h"

// Colours that aren't among the numbered ones stand in extended data of this application as pairs {code, colour}; their
// usual places hold the nearest index.
inline constexpr wchar_t dimensionColorData[] = L"TARN_DIMTFILL";

class OdDbDimStyleTableRecord : public OdDbSymbolTableRecord, public DimensionSettings {
  ODRX_CLASS(OdDbDimStyleTableRecord, OdDbSymbolTableRecord)
 public:
  OdDbDimStyleTableRecord();  // the values of a new metric drawing
  DimensionValue value(Dim which) const override { return values_[size_t(which)]; }
  OdResult setValue(Dim which, const DimensionValue& value) override;

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;
  OdResBufList xData(const OdString& application = {}) const override;
  OdResult setXData(const OdResBufList& data) override;
  // What dimensions ask when they hear of a change: another name, or one more that uses the style, moves none of them.
  bool hasNewValues() const { return hasNewValues_ || touched_.isSo; }

 protected:
  void subClose() override;
  OdDbDatabase* arrowDatabase() const override;

 private:
  std::vector<DimensionValue> values_;
  struct Touched {  // since the last time that dimensions heard of a change; also by a copy, as undo makes them
    bool isSo = false;
    Touched() = default;
    Touched(const Touched&) {}
    Touched& operator=(const Touched&) { return isSo = true, *this; }
  } touched_;
  bool hasNewValues_ = false;
};

// "Standard" for "Standard$0", which holds what differs for one family of dimensions; empty for all others.
OdString parentOfDimensionStyle(const OdString& name);
std::vector<OdDbObjectId> childrenOfDimensionStyle(const OdDbDatabase& drawing, const OdString& name);
