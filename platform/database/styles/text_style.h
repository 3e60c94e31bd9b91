// Text styles: font, size and transformation of texts.
#pragma once
#include "database/symbol_tables.h"

class OdDbTextStyleTableRecord : public OdDbSymbolTableRecord {
  ODRX_CLASS(OdDbTextStyleTableRecord, OdDbSymbolTableRecord)
 public:
  const OdString& fileName() const { return fileName_; }  // shape font (.shx), or the file of an outline font
  void setFileName(const OdString& name);
  const OdString& bigFontFileName() const { return bigFont_; }
  void setBigFontFileName(const OdString& name);
  // Typeface of an outline font; empty for a shape font. Independent of the file name.
  void font(OdString& typeface, bool& bold, bool& italic, int& charset, int& pitchAndFamily) const;
  void setFont(const OdString& typeface, bool bold, bool italic, int charset, int pitchAndFamily);

  double textSize() const { return textSize_; }  // 0: not fixed
  OdResult setTextSize(double height);
  void setPriorSize(double height);
  double xScale() const { return xScale_; }
  OdResult setXScale(double factor);
  double obliquingAngle() const { return oblique_; }
  void setObliquingAngle(double angle);
  bool isVertical() const { return vertical_; }
  void setIsVertical(bool vertical);
  int flagBits() const { return flagBits_; }  // 2 backwards, 4 upside down
  void setFlagBits(int bits);
  bool isShapeFile() const { return shapeFile_; }
  void setIsShapeFile(bool shapes);

  // Increases with every change of any text style, so that cached text layouts can be invalidated.
  static int revision();

  OdResBufList xData(const OdString& application = {}) const override;
  OdResult setXData(const OdResBufList& data) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  void subClose() override;
  void restored() override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  OdString fileName_ = L"txt.shx", bigFont_;
  double textSize_ = 0, priorSize_ = 2.5, xScale_ = 1, oblique_ = 0;
  int flagBits_ = 0;
  bool vertical_ = false, shapeFile_ = false;
  struct Font {
    OdString typeface;
    bool bold = false, italic = false;
    int charset = 0, pitchAndFamily = 0;
  } font_;
};
