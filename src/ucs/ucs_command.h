#pragma once
#include "app/command.h"
#include "geometry/matrix.h"

// The UCS command. Options for names and sides are in ucs.cpp, for points and angles in ucs_by_points.cpp, for objects
// in ucs_by_object.cpp. Each returns the status of its last prompt.
class UcsCmd final : public RxCommand {
  int execute() override;
  HostStatus dispatchOption(const OdString& option);

  static HostStatus listUcs();
  HostStatus namedOption();
  static HostStatus saveOption();
  static HostStatus restoreOption();
  static HostStatus deleteUcsOption();
  static HostStatus applyOption();
  static HostStatus previousOption();
  static HostStatus worldOption();
  static HostStatus orthographicOption();

  static HostStatus originFromPoint(const OdGePoint3d& origin);  // WCS; also asks for the axes
  static HostStatus originOption();
  static HostStatus moveOption();
  HostStatus newOption();
  static HostStatus threePointOption();
  static HostStatus rotateAboutOption(int axis);
  static HostStatus zAxisOption();
  static HostStatus viewOption();

  static HostStatus zAxisObjectOption();
  static HostStatus objectOption();
  static HostStatus faceOption();
};

// Shows a UCS temporarily while the user decides. The previous UCS, for the Previous option, stays that from before the
// first call.
class ProvisionalUcs {
 public:
  void show(const OdGeMatrix3d& ucs);
  void takeBack();

 private:
  bool isShown_ = false;
};
