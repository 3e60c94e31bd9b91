// A tool that runs a macro, with its own settings while its command is active.
#pragma once
#include "editor/imported_tool.h"
#include "toolpalette/packages.h"
#include "toolpalette/tool.h"

// Current settings that a tool can override.
struct YbTcToolSettings {
  OdString color{}, layer{}, linetype{};  // empty: unchanged
  double linetypeScale = 0;               // 0: unchanged
  int lineweight = -4;                    // -4: unchanged
  OdString transparency{}, textStyle{};
  // Definitions for drawings that lack them.
  std::shared_ptr<const YbTcLayer> ownLayer{};
  std::shared_ptr<const YbTcLineType> ownLinetype{};

  static YbTcToolSettings current();
  void apply() const;
  OdString text() const;  // shown when the user is asked to permit the tool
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
  // Sets up the command that draws an object like this one. Returns false if there is none for its class.
  bool initFromObject(const class OdDbEntity& object);
  void execute() override;
  void setupProperties(ToolRows& rows) override;

  bool copyFrom(const YbTcObject& other) override;
  void writeXml(XmlElement& element) const override;
  bool readXml(ElementReader& element) override;

 private:
  bool askToRun() const;
  MayStart agreement() const;
  void setLayer(const OdString& name, OdDbDatabase* drawing);
  void setLinetype(const OdString& name, OdDbDatabase* drawing);

  OdString commandName_, commandDescription_, macro_, elementId_, smallImage_, largeImage_, plotStyle_, dimStyle_;
  OdString ownPattern_;  // a hatch pattern that other computers lack
  YbTcToolSettings settings_;
  bool isImported_ = false;
  std::set<OdString> agreed_;  // commands that the user permitted for an imported tool
};
