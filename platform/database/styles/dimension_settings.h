// Dimension variables: the settings of dimensions, with the same accessors for dimension styles, for the drawing's
// current values, and for overrides of single dimensions, leaders and tolerances.
#pragma once
#include "core/color.h"
#include "core/variables.h"
#include "database/id.h"

// X(getter, Setter, variable, group in files and extended data, kind). Defaults and limits are in
// core/variable_table.h.
#define DIMENSION_VARIABLES(X)                                     \
  X(dimadec, Dimadec, DIMADEC, 179, kShort)                        \
  X(dimalt, Dimalt, DIMALT, 170, kBool)                            \
  X(dimaltd, Dimaltd, DIMALTD, 171, kShort)                        \
  X(dimaltf, Dimaltf, DIMALTF, 143, kReal)                         \
  X(dimaltmzf, Dimaltmzf, DIMALTMZF, 295, kReal)                   \
  X(dimaltmzs, Dimaltmzs, DIMALTMZS, 296, kText)                   \
  X(dimaltrnd, Dimaltrnd, DIMALTRND, 148, kReal)                   \
  X(dimalttd, Dimalttd, DIMALTTD, 274, kShort)                     \
  X(dimalttz, Dimalttz, DIMALTTZ, 286, kShort)                     \
  X(dimaltu, Dimaltu, DIMALTU, 273, kShort)                        \
  X(dimaltz, Dimaltz, DIMALTZ, 285, kShort)                        \
  X(dimapost, Dimapost, DIMAPOST, 4, kText)                        \
  X(dimarcsym, Dimarcsym, DIMARCSYM, 90, kShort)                   \
  X(dimasz, Dimasz, DIMASZ, 41, kReal)                             \
  X(dimatfit, Dimatfit, DIMATFIT, 289, kShort)                     \
  X(dimaunit, Dimaunit, DIMAUNIT, 275, kShort)                     \
  X(dimazin, Dimazin, DIMAZIN, 79, kShort)                         \
  X(dimblk, Dimblk, DIMBLK, 342, kArrow)                           \
  X(dimblk1, Dimblk1, DIMBLK1, 343, kArrow)                        \
  X(dimblk2, Dimblk2, DIMBLK2, 344, kArrow)                        \
  X(dimcen, Dimcen, DIMCEN, 141, kReal)                            \
  X(dimclrd, Dimclrd, DIMCLRD, 176, kColor)                        \
  X(dimclre, Dimclre, DIMCLRE, 177, kColor)                        \
  X(dimclrt, Dimclrt, DIMCLRT, 178, kColor)                        \
  X(dimdec, Dimdec, DIMDEC, 271, kShort)                           \
  X(dimdle, Dimdle, DIMDLE, 46, kReal)                             \
  X(dimdli, Dimdli, DIMDLI, 43, kReal)                             \
  X(dimdsep, Dimdsep, DIMDSEP, 278, kShort)                        \
  X(dimexe, Dimexe, DIMEXE, 44, kReal)                             \
  X(dimexo, Dimexo, DIMEXO, 42, kReal)                             \
  X(dimfrac, Dimfrac, DIMFRAC, 276, kShort)                        \
  X(dimfxlen, Dimfxlen, DIMFXL, 49, kReal)                         \
  X(dimfxlenOn, DimfxlenOn, DIMFXLON, 290, kBool)                  \
  X(dimgap, Dimgap, DIMGAP, 147, kReal)                            \
  X(dimjogang, Dimjogang, DIMJOGANG, 50, kReal)                    \
  X(dimjust, Dimjust, DIMJUST, 280, kShort)                        \
  X(dimldrblk, Dimldrblk, DIMLDRBLK, 341, kArrow)                  \
  X(dimlfac, Dimlfac, DIMLFAC, 144, kReal)                         \
  X(dimlim, Dimlim, DIMLIM, 72, kBool)                             \
  X(dimltex1, Dimltex1, DIMLTEX1, 346, kLinetype)                  \
  X(dimltex2, Dimltex2, DIMLTEX2, 347, kLinetype)                  \
  X(dimltype, Dimltype, DIMLTYPE, 345, kLinetype)                  \
  X(dimlunit, Dimlunit, DIMLUNIT, 277, kShort)                     \
  X(dimlwd, Dimlwd, DIMLWD, 371, kShort)                           \
  X(dimlwe, Dimlwe, DIMLWE, 372, kShort)                           \
  X(dimmzf, Dimmzf, DIMMZF, 297, kReal)                            \
  X(dimmzs, Dimmzs, DIMMZS, 298, kText)                            \
  X(dimpost, Dimpost, DIMPOST, 3, kText)                           \
  X(dimrnd, Dimrnd, DIMRND, 45, kReal)                             \
  X(dimsah, Dimsah, DIMSAH, 173, kBool)                            \
  X(dimscale, Dimscale, DIMSCALE, 40, kReal)                       \
  X(dimsd1, Dimsd1, DIMSD1, 281, kBool)                            \
  X(dimsd2, Dimsd2, DIMSD2, 282, kBool)                            \
  X(dimse1, Dimse1, DIMSE1, 75, kBool)                             \
  X(dimse2, Dimse2, DIMSE2, 76, kBool)                             \
  X(dimsoxd, Dimsoxd, DIMSOXD, 175, kBool)                         \
  X(dimtad, Dimtad, DIMTAD, 77, kShort)                            \
  X(dimtdec, Dimtdec, DIMTDEC, 272, kShort)                        \
  X(dimtfac, Dimtfac, DIMTFAC, 146, kReal)                         \
  X(dimtfill, Dimtfill, DIMTFILL, 69, kShort)                      \
  X(dimtfillclr, Dimtfillclr, DIMTFILLCLR, 70, kColor)             \
  X(dimtih, Dimtih, DIMTIH, 73, kBool)                             \
  X(dimtix, Dimtix, DIMTIX, 174, kBool)                            \
  X(dimtm, Dimtm, DIMTM, 48, kReal)                                \
  X(dimtmove, Dimtmove, DIMTMOVE, 279, kShort)                     \
  X(dimtofl, Dimtofl, DIMTOFL, 172, kBool)                         \
  X(dimtoh, Dimtoh, DIMTOH, 74, kBool)                             \
  X(dimtol, Dimtol, DIMTOL, 71, kBool)                             \
  X(dimtolj, Dimtolj, DIMTOLJ, 283, kShort)                        \
  X(dimtp, Dimtp, DIMTP, 47, kReal)                                \
  X(dimtsz, Dimtsz, DIMTSZ, 142, kReal)                            \
  X(dimtvp, Dimtvp, DIMTVP, 145, kReal)                            \
  X(dimtxsty, Dimtxsty, DIMTXSTY, 340, kTextStyle)                 \
  X(dimtxt, Dimtxt, DIMTXT, 140, kReal)                            \
  X(dimtxtdirection, Dimtxtdirection, DIMTXTDIRECTION, 294, kBool) \
  X(dimtzin, Dimtzin, DIMTZIN, 284, kShort)                        \
  X(dimupt, Dimupt, DIMUPT, 288, kBool)                            \
  X(dimzin, Dimzin, DIMZIN, 78, kShort)

struct DimensionVariable {
  enum Kind : uint8_t { kShort, kBool, kReal, kText, kColor, kArrow, kLinetype, kTextStyle };
  const wchar_t* name;
  int code;
  Kind kind;
  VariableName system;  // has the default and the limits
  bool isId() const { return kind >= kArrow; }
};

// The alternative depends on the kind of the variable.
using DimensionValue = std::variant<int, double, OdString, OdDbObjectId, OdCmColor>;

// Index of each variable in dimensionVariables().
enum class Dim : uint8_t {
#define X(getter, setter, name, code, kind) name,
  DIMENSION_VARIABLES(X)
#undef X
      kCount
};
const DimensionVariable& dimensionVariable(Dim which);
DimensionValue initialValue(const DimensionVariable& variable, bool metric);
OdResult checkValue(Dim which, const DimensionValue& value);  // checks type and range
const DimensionVariable* findDimensionVariable(std::wstring_view name);
const DimensionVariable* findDimensionVariable(int code);
Dim indexOf(const DimensionVariable& variable);

class DimensionSettings {
 public:
  virtual ~DimensionSettings() = default;
  // The effective value of a variable. setValue returns eOutOfRange for an invalid value.
  virtual DimensionValue value(Dim which) const = 0;
  virtual OdResult setValue(Dim which, const DimensionValue& value) = 0;
  virtual OdDbObjectId dimensionStyle() const { return {}; }  // the style that supplies all values not overridden

  template <DimensionVariable::Kind kind>
  struct TypeOf {
    using Type = std::conditional_t<
        kind == DimensionVariable::kShort, int,
        std::conditional_t<kind == DimensionVariable::kBool, bool,
                           std::conditional_t<kind == DimensionVariable::kReal, double,
                                              std::conditional_t<kind == DimensionVariable::kText, OdString,
                                                                 std::conditional_t<kind == DimensionVariable::kColor,
                                                                                    OdCmColor, OdDbObjectId>>>>>;
    using Stored = std::conditional_t<kind == DimensionVariable::kBool, int, Type>;
  };
#define X(getter, setter, name, code, kind)                                                                            \
  TypeOf<DimensionVariable::kind>::Type getter() const {                                                               \
    return TypeOf<DimensionVariable::kind>::Type(std::get<TypeOf<DimensionVariable::kind>::Stored>(value(Dim::name))); \
  }                                                                                                                    \
  OdResult set##setter(const TypeOf<DimensionVariable::kind>::Type& v) {                                               \
    return setValue(Dim::name, DimensionValue(TypeOf<DimensionVariable::kind>::Stored(v)));                            \
  }
  DIMENSION_VARIABLES(X)
#undef X

  // Arrowheads by block name; empty for the filled default arrow.
  OdString getDimblk() const { return arrowName(Dim::DIMBLK); }
  OdString getDimblk1() const { return arrowName(Dim::DIMBLK1); }
  OdString getDimblk2() const { return arrowName(Dim::DIMBLK2); }
  OdString getDimldrblk() const { return arrowName(Dim::DIMLDRBLK); }
  OdResult setDimblk(const OdString& name) { return setArrow(Dim::DIMBLK, name); }
  OdResult setDimblk1(const OdString& name) { return setArrow(Dim::DIMBLK1, name); }
  OdResult setDimblk2(const OdString& name) { return setArrow(Dim::DIMBLK2, name); }
  OdResult setDimldrblk(const OdString& name) { return setArrow(Dim::DIMLDRBLK, name); }

 protected:
  virtual OdDbDatabase* arrowDatabase() const = 0;  // drawing that contains the arrowhead blocks

 private:
  OdString arrowName(Dim which) const;
  OdResult setArrow(Dim which, const OdString& name);
};

// Block names of the standard arrowheads. The first one, closed and filled, needs no block and is "".
extern const wchar_t* const arrowheadBlocks[20];
bool isFilledArrow(const OdString& name);  // "", "." or "0"
namespace OdDmUtil {
// Finds an arrowhead block by name, case-insensitive and with or without leading underscore. Creates missing blocks of
// standard arrowheads. Null for the filled arrow and for unknown names.
OdDbObjectId getArrowId(const OdString& name, OdDbDatabase* database);
}  // namespace OdDmUtil
