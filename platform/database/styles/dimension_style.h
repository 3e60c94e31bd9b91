// Dimension styles.
#pragma once
#include "database/styles/dimension_settings.h"
#include "database/symbol_tables.h"

// Extended data with the exact values of colours that have no index, as pairs {code, colour}. The usual groups
// contain the nearest index.
inline constexpr wchar_t dimensionColorData[] = L"TARN_DIMTFILL";

class OdDbDimStyleTableRecord : public OdDbSymbolTableRecord, public DimensionSettings {
  ODRX_CLASS(OdDbDimStyleTableRecord, OdDbSymbolTableRecord)
 public:
  OdDbDimStyleTableRecord();  // with the defaults of a metric drawing
  DimensionValue value(Dim which) const override { return values_[size_t(which)]; }
  OdResult setValue(Dim which, const DimensionValue& value) override;

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;
  OdResBufList xData(const OdString& application = {}) const override;
  OdResult setXData(const OdResBufList& data) override;
  // Whether a value has changed, so that dimensions need an update. False for changes of the name or the reactors.
  bool hasNewValues() const { return hasNewValues_ || touched_.isSo; }

 protected:
  void subClose() override;
  OdDbDatabase* arrowDatabase() const override;

 private:
  std::vector<DimensionValue> values_;
  // True if values were changed since the dimensions were last notified; assignment, as by undo, counts as a change.
  struct Touched {
    bool isSo = false;
    Touched() = default;
    Touched(const Touched&) {}
    Touched& operator=(const Touched&) {
      isSo = true;
      return *this;
    }
  } touched_;
  bool hasNewValues_ = false;
};

// Child styles like "Standard$0" override values for one type of dimension. Returns "Standard" for it, and
// nothing for other styles.
OdString parentOfDimensionStyle(const OdString& name);
std::vector<OdDbObjectId> childrenOfDimensionStyle(const OdDbDatabase& drawing, const OdString& name);
