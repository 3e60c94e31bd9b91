// Multiline styles: parallel line elements with joints, caps and a fill. Also reads and writes .mln files.
#pragma once
#include <functional>

#include "core/color.h"
#include "database/object.h"

class OdDbMlineStyle : public OdDbObject {
  ODRX_CLASS(OdDbMlineStyle, OdDbObject)
 public:
  struct Element {
    double offset = 0;
    OdCmColor color;
    OdDbObjectId linetype;
  };
  // Copies the values of another style. With checkLinetypes the style may belong to another drawing, and its
  // linetypes are looked up by name.
  OdResult set(const OdDbMlineStyle& source, bool checkLinetypes);

  OdString name() const;  // its key in the style dictionary
  OdResult setName(const OdString& name);
  const OdString& description() const { return description_; }
  void setDescription(const OdString& text);
  const OdCmColor& fillColor() const { return fillColor_; }
  void setFillColor(const OdCmColor& color);
  bool filled() const { return flag(1); }
  void setFilled(bool on) { setFlag(1, on); }
  bool showMiters() const { return flag(2); }
  void setShowMiters(bool on) { setFlag(2, on); }
  bool startSquareCap() const { return flag(16); }
  void setStartSquareCap(bool on) { setFlag(16, on); }
  bool startInnerArcs() const { return flag(32); }
  void setStartInnerArcs(bool on) { setFlag(32, on); }
  bool startRoundCap() const { return flag(64); }
  void setStartRoundCap(bool on) { setFlag(64, on); }
  bool endSquareCap() const { return flag(256); }
  void setEndSquareCap(bool on) { setFlag(256, on); }
  bool endInnerArcs() const { return flag(512); }
  void setEndInnerArcs(bool on) { setFlag(512, on); }
  bool endRoundCap() const { return flag(1024); }
  void setEndRoundCap(bool on) { setFlag(1024, on); }
  double startAngle() const { return startAngle_; }
  OdResult setStartAngle(double angle);
  double endAngle() const { return endAngle_; }
  OdResult setEndAngle(double angle);

  // Elements are sorted by offset, highest first.
  int numElements() const { return elements_.length(); }
  const Element& elementAt(int i) const { return elements_[i]; }
  OdResult addElement(int& index, double offset, const OdCmColor& color, OdDbObjectId linetype);
  OdResult setElement(int i, double offset, const OdCmColor& color, OdDbObjectId linetype);
  OdResult removeElementAt(int i);

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  bool flag(int bit) const { return flags_ & bit; }
  void setFlag(int bit, bool on);

  OdString name_, description_;
  OdCmColor fillColor_;
  int flags_ = 0;
  double startAngle_ = OdaPI2, endAngle_ = OdaPI2;
  OdArray<Element> elements_;
};

// Reads the styles of a file for use in this drawing, and loads linetypes that it lacks. The first style of each name
// is used. isDamaged: some styles couldn't be read.
std::vector<std::unique_ptr<OdDbMlineStyle>> readMlineStyles(const OdString& path, OdDbDatabase& drawing,
                                                             bool* isDamaged = nullptr);
// Loads one style of a file into the working drawing. eKeyNotFound if the file doesn't contain it.
OdResult kvdbLoadMlineStyleFile(const OdString& name, const OdString& path);
// Adds the style to a file. Calls mayReplace before it overwrites a style of the same name. Returns false if
// the file can't be written.
bool writeMlineStyle(const OdDbMlineStyle& style, const OdString& path, const std::function<bool()>& mayReplace);
