// What stands at the end of a new leader: a text, a tolerance, a copy of something, a block.
#pragma once
#include "core/resbuf.h"
#include "database/id.h"
#include "entities/mtext.h"

class OdDbFcf;
class OdDbLeader;

// Where a leader meets its text; the side that the text is on has its own.
struct LeaderAttachment {
  enum Mode { kTopOfTopLine, kMiddleOfTopLine, kMiddleOfText, kMiddleOfBottomLine, kBottomOfBottomLine };
  int onLeft = kMiddleOfText, onRight = kMiddleOfText;
};

class LeaderAnnotation {
 public:
  // The leader is in the drawing and has at least two vertices. Each text, tolerance or copy goes there too.
  explicit LeaderAnnotation(OdDbObjectId leader, bool isQuick = false);

  // All answer RTNORM with or without an annotation, and add nothing otherwise.
  HostStatus ask();                                    // text line by line, or one of the options
  HostStatus askDimText(const OdString& defaultText);  // of the dimensioning mode
  HostStatus makeTolerance();
  HostStatus insertBlock();
  HostStatus selectToCopy(const OdString& prompt, const OdString& wrongObject, const LeaderAttachment& attachment = {});
  HostStatus copy(OdDbObjectId original, const LeaderAttachment& attachment = {});

  // For texts that the caller completes: at its place, without contents.
  std::unique_ptr<OdDbMText> newText(const LeaderAttachment& attachment) const;
  void place(OdDbMText& text, const LeaderAttachment& attachment) const;
  void add(std::unique_ptr<OdDbEntity> annotation);

  OdDbObjectId id() const { return id_; }
  void attach() const;  // the leader follows it from now on
  const OdGePoint3d& end() const { return end_; }

 private:
  struct Place {
    OdGePoint3d location;
    OdDbMText::AttachmentPoint attachment;
  };
  Place placeOf(int mode, double textHeight) const;
  LeaderAttachment usualAttachment() const;
  HostStatus askOption();
  HostStatus writeText();
  HostStatus addText(const OdString& contents);
  void moveToSide(OdDbFcf& tolerance) const;

  const OdDbObjectId leader_;
  const bool isQuick_;  // the settings say how it meets its text, not the dimension style
  OdDbObjectId id_;
  OdGePoint3d end_;
  OdGeVector3d normal_, direction_;
  bool isOnRight_ = true, isAnnotative_ = false;
  double gap_ = 0, textHeight_ = 0;
};

HostStatus askMoreLines(const OdString& prompt, OdString& contents);  // until an empty one
bool isCopyableAnnotation(OdDbObjectId id);
bool editToleranceInteractive(OdDbFcf* tolerance);  // in its dialog; false: cancelled
