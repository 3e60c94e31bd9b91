// A tool that inserts a block, which is stored in a separate drawing file.
#pragma once
#include "toolpalette/packages.h"
#include "toolpalette/tool.h"

class YbTcBlockTool final : public YbTcTool {
 public:
  using YbTcTool::YbTcTool;
  const wchar_t* classId() const override { return L"FD8F98AD-E306-4D4F-86F8-8A0E408089D3"; }
  const wchar_t* xmlElementName() const override { return L"BlockTool"; }
  std::unique_ptr<YbTcObject> createNew(YbTcScheme& s) const override { return std::make_unique<YbTcBlockTool>(s); }

  bool initFromBlock(OdDbObjectId block);          // the block can belong to any open drawing
  bool initFromDrawingFile(const OdString& file);  // uses the whole model space; doesn't copy the file
  bool setLayer(const OdString& name);  // a layer of the current drawing; an empty name means the current layer
  bool setLinetype(const OdString& name);
  void setScale(double scale) { scale_ = scale > 0 ? scale : 1; }
  void setRotation(double angle) { rotation_ = angle; }

  void execute() override;
  void setupProperties(ToolRows& rows) override;

  bool copyFrom(const YbTcObject& other) override;
  void writeXml(XmlElement& element) const override;
  bool readXml(ElementReader& element) override;

 private:
  OdString sourceFolder() const;
  OdString freeSourceFile(const OdString& name) const;   // empty on failure
  OdString copiedSource(const OdString& drawing) const;  // empty on failure
  // Imports the block from the file if the drawing doesn't have it. Returns null on failure.
  OdDbObjectId blockInDrawing() const;
  OdDbObjectId importBlock() const;
  void applyTo(class OdDbEntity& reference) const;

  OdString blockName_, sourceFile_, comments_, color_, plotStyle_, transparency_;
  double scale_ = 1, rotation_ = 0;
  int auxiliaryScale_ = 0;  // 1: multiplies by DIMSCALE
  bool asksRotation_ = false, explodes_ = false, explodable_ = true, annotative_ = false;
  int insertUnits_ = 0, blockScaling_ = 0, lineweight_ = -4;
  std::unique_ptr<YbTcLayer> layer_;
  std::unique_ptr<YbTcLineType> linetype_;  // for ByLayer and ByBlock, only the name is set
};
