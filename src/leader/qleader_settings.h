// Settings of QLEADER, stored in each drawing in a format that other programs understand.
#pragma once
#include "core/text.h"
#include "database/id.h"
#include "leader/leader_annotation.h"

struct QleaderSettings {
  enum Annotation { kMText, kCopy, kTolerance, kBlock, kNone };
  enum Reuse { kNoReuse, kReuseNext, kReuseCurrent };
  static constexpr int fewestPoints = 2, mostPoints = 999;

  int annotation = kMText, reuse = kNoReuse;
  int attachmentOnRight = LeaderAttachment::kMiddleOfTopLine, attachmentOnLeft = LeaderAttachment::kMiddleOfBottomLine;
  bool underlinesBottomLine = false;
  int lineType = 0;  // 0: straight, 1: spline
  bool hasNoPointLimit = false;
  int pointLimit = 3;
  bool asksWidth = true, isLeftJustified = false;
  int firstAngle = 0, secondAngle = 0;  // CKvLeaderJig::AngleConstraint
  bool hasFrame = false;
  int lastPage = 0;
  double textWidth = 0;
  OdDbObjectId reused;  // the annotation that is copied
  OdString arrowhead;   // block name; empty for the closed filled arrowhead

  LeaderAttachment attachment() const { return {attachmentOnLeft, attachmentOnRight}; }
};

void readQleaderSettings(QleaderSettings& settings);  // keeps the value of settings that the drawing doesn't contain
void writeQleaderSettings(const QleaderSettings& settings);
