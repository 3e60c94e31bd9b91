// What FILLET and CHAMFER have in common: the picks, the options that both know, and the joining of what was picked.
#pragma once
#include "app/command.h"
#include "core/translation.h"
#include "editor/selection.h"
#include "fillet/cornered.h"

class CKvTrimAngleCmd : public RxCommand {
 public:
  int execute() override;
  // One object, or several that a window takes at once. RTKWORD with a keyword, RTNONE on Enter, RTCAN.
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
  // Why another second object has to be picked; empty when this one may be tried.
  virtual OdString whyNotSecond(const CorneredObject& /*first*/, const CorneredObject& /*second*/,
                                bool /*repeating*/) const {
    return {};
  }
  // Keywords that only one of the commands knows.
  virtual OptionResult option(const OdString& keyword) = 0;
  // What the settings make of two legs, the first pick first. False with the reason, which may be empty.
  virtual bool makeCorner(const CorneredObject& first, const CorneredObject& second, bool sharp,
                          const OdGeVector3d& normal, Corner& corner, OdString& why) const = 0;
  // Which corners of a whole polyline it changes, in this order: the segments on both sides. Either the closing one
  // first, then from the last to the first, or from the first to the last and the closing one behind.
  virtual std::vector<std::pair<int, int>> cornersOf(const OdGiPolyline& shape) const = 0;
  // The edges of a solid; RTREJ when there is none under the pick.
  virtual HostStatus changeSolid(const SelectionSet& /*picked*/) { return RTREJ; }

  static bool isTrimming();  // TRIMMODE
  static OdString trimModeName();

 private:
  enum class Made { kYes, kNo, kTooShort };

  static HostStatus pickOne(const OdString& prompt, SelectedObject& picked);
  HostStatus askCorner(bool repeating);
  HostStatus commonOption(const OdString& keyword, bool repeating, bool& goesOn);
  HostStatus askSecond(const CorneredObject& first, const SelectionSet& rest, bool repeating);
  HostStatus join(const CorneredObject& first, const CorneredObject& second, bool sharp);
  HostStatus joinSegments(const CorneredObject& first, const CorneredObject& second, bool sharp);
  Made cutSegments(OdGiPolyline& shape, const CorneredObject& first, const CorneredObject& second, bool sharp,
                   bool inOrder, Corner& corner, OdString& why) const;
  HostStatus changePolyline();
  HostStatus askTrimMode();
  void addCurve(const Corner& corner, OdDbObjectId first, OdDbObjectId second);

  bool isForProgram_ = false;
};
