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

 protected:
  void subClose() override;
  OdDbDatabase* arrowDatabase() const override;
  bool isValidName(const OdString& name) const override;  // children: "Standard$0"

 private:
  std::vector<DimensionValue> values_;
};
