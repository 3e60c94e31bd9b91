// A tool that types a macro, with settings of its own while its command runs.
#pragma once
#include "editor/imported_tool.h"
#include "toolpalette/packages.h"
#include "toolpalette/tool.h"

// What is current in the drawing.
struct YbTcToolSettings {
  OdString color{}, layer{}, linetype{};  // an empty one changes nothing
  double linetypeScale = 0;               // nor does 0
  int lineweight = -4;                    // -4 changes nothing
  OdString transparency{}, textStyle{};
  std::shared_ptr<const YbTcLineType> ownLinetype{};  // for drawings that lack it

  static YbTcToolSettings current();
  void apply() const;
  OdString text() const;  // for whoever decides about them
};

class YbTcCommandTool final : public YbTcTool {
 public:
  using YbTcTool::YbTcTool;
  const wchar_t* classId() const override { return L"89D41BFF-C8D0-4A40-A953-587F4D0DBF67"; }
  const wchar_t* xmlElementName() const override { return L"CommandTool"; }
  std::unique_ptr<YbTcObject> createNew(YbTcScheme& s) const override { return std::make_unique<YbTcCommandTool>(s); }

  void setCommand(const OdString& name, const OdString& description, const OdString& macro);
  void setCommand(const OdString& name, const OdString& description, const OdString& macro, int picture);
  HBITMAP picture(int width, int height) const override;
  // Draws another object like this one. False for a class without a command of its own.
  bool initFromObject(const class OdDbEntity& object);
  void execute() override;
  void setupProperties(ToolRows& rows) override;

  bool copyFrom(const YbTcObject& other) override;
  void writeXml(XmlElement& element) const override;
  bool readXml(ElementReader& element) override;

 private:
  bool isAgreedTo() const;
  MayStart agreement() const;
  void setLinetype(const OdString& name, OdDbDatabase* drawing);

  OdString commandName_, commandDescription_, macro_, elementId_, smallImage_, largeImage_, plotStyle_, dimStyle_;
  YbTcToolSettings settings_;
  bool isImported_ = false;
  std::set<OdString> agreed_;  // what the user lets it start then
};
