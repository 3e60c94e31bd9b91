// Creates the annotation at the end of a new leader: text, a tolerance, a copy of an object, or a block.
#pragma once
#include "core/resbuf.h"
#include "database/id.h"
#include "entities/mtext.h"

class OdDbFcf;
class OdDbLeader;

// At which height the leader meets multiline text, depending on the side of the text.
struct LeaderAttachment {
  enum Mode { kTopOfTopLine, kMiddleOfTopLine, kMiddleOfText, kMiddleOfBottomLine, kBottomOfBottomLine };
  int onLeft = kMiddleOfText, onRight = kMiddleOfText;
};

class LeaderAnnotation {
 public:
  // The leader must be in the drawing and have at least two vertices. Annotations are added to the drawing, too.
  explicit LeaderAnnotation(OdDbObjectId leader, bool isQuick = false);

  // These return RTNORM even if the user chose no annotation. Otherwise they add nothing.
  HostStatus ask();                                    // asks for text line by line, or for an option
  HostStatus askDimText(const OdString& defaultText);  // in DIM mode
  HostStatus makeTolerance();
  HostStatus insertBlock();
  HostStatus selectToCopy(const OdString& prompt, const OdString& wrongObject, const LeaderAttachment& attachment = {});
  HostStatus copy(OdDbObjectId original, const LeaderAttachment& attachment = {});

  // Creates an empty text in the right place, which the caller completes.
  std::unique_ptr<OdDbMText> newText(const LeaderAttachment& attachment) const;
  void place(OdDbMText& text, const LeaderAttachment& attachment) const;
  void add(std::unique_ptr<OdDbEntity> annotation);

  OdDbObjectId id() const { return id_; }
  void attach() const;  // links the annotation, so that the leader follows it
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
  const bool isQuick_;  // QLEADER: its settings determine the text attachment, not the style
  OdDbObjectId id_;
  OdGePoint3d end_;
  OdGeVector3d normal_, direction_;
  bool isOnRight_ = true, isAnnotative_ = false;
  double gap_ = 0, textHeight_ = 0;
};

HostStatus askMoreLines(const OdString& prompt, OdString& contents);  // ends with an empty line
bool isCopyableAnnotation(OdDbObjectId id);
bool editToleranceInteractive(OdDbFcf* tolerance);  // opens its dialog; returns false if cancelled
