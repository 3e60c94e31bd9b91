// Base class of FILLET and CHAMFER: selection, common options, and joining the selected objects.
#pragma once
#include "app/command.h"
#include "core/translation.h"
#include "editor/selection.h"
#include "fillet/corner_object.h"

class CKvTrimAngleCmd : public RxCommand {
 public:
  int execute() override;
  // Asks for an object; a window may select several. RTKWORD with a keyword, RTNONE for Enter, RTCAN for Esc.
  static HostStatus pick(const OdString& prompt, const OdString& keywords, SelectionSet& set, OdString& keyword);

 protected:
  struct Texts {
    Text askFirst, askFirstForProgram, askSecond;
    Keywords options, optionsForProgram;
    Text wrongObject, itself, cannotJoin, cannotBeJoined, lineWithFitted, cannotOpen, polylineDone, polylineTooShort;
  };
  enum OptionResult { kAskOn, kEndCommand, kNoSuchOption };

  virtual const Texts& texts() const = 0;
  virtual OdString settings() const = 0;
  virtual bool isSupported(const OdDbEntity& entity) const = 0;
  virtual OdString whyUnsupported(const OdDbEntity&) const { return texts().wrongObject; }
  // Why the second object isn't suitable; empty if it is.
  virtual OdString whyNotSecond(const CornerObject& /*first*/, const CornerObject& /*second*/,
                                bool /*repeating*/) const {
    return {};
  }
  // Handles options that only one of the commands has.
  virtual OptionResult option(const OdString& keyword) = 0;
  // Calculates the corner from the current settings; `first` was picked first. If this isn't possible, returns false
  // and the reason in `why`, which may be empty.
  virtual bool makeCorner(const CornerObject& first, const CornerObject& second, bool sharp, const OdGeVector3d& normal,
                          Corner& corner, OdString& why) const = 0;
  // The corners of a whole polyline to change, as pairs of adjacent segments. Order: either the closing corner first,
  // then from last to first, or from first to last with the closing corner at the end.
  virtual std::vector<std::pair<int, int>> cornersOf(const OdGiPolyline& shape) const = 0;
  // Handles edges of solids; RTREJ if the pick hit no edge.
  virtual HostStatus changeSolid(const SelectionSet& /*picked*/) { return RTREJ; }

  static bool isTrimming();  // TRIMMODE
  static OdString trimModeName();

 private:
  enum class Made { kYes, kNo, kTooShort };

  static HostStatus pickOne(const OdString& prompt, SelectedObject& picked);
  HostStatus askCorner(bool repeating);
  HostStatus commonOption(const OdString& keyword, bool repeating, bool& goesOn);
  HostStatus askSecond(const CornerObject& first, const SelectionSet& rest, bool repeating);
  HostStatus join(const CornerObject& first, const CornerObject& second, bool sharp);
  HostStatus joinSegments(const CornerObject& first, const CornerObject& second, bool sharp);
  Made cutSegments(OdGiPolyline& shape, const CornerObject& first, const CornerObject& second, bool sharp, bool inOrder,
                   Corner& corner, OdString& why) const;
  HostStatus changePolyline();
  HostStatus askTrimMode();
  void addCurve(const Corner& corner, OdDbObjectId first, OdDbObjectId second);

  bool isForProgram_ = false;
};
