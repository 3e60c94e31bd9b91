#pragma once
#include "app/command.h"
#include "geometry/matrix.h"

// The options lie beside each other: names and sides in ucs.cpp, points and angles in ucs_by_points.cpp, objects in
// ucs_by_object.cpp. Each answers how its last question ended.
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

  static HostStatus originFromPoint(const OdGePoint3d& origin);  // WCS; then the axes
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

// Shows a system while the user decides; "Previous" then goes back to the one before the first.
class ProvisionalUcs {
 public:
  void show(const OdGeMatrix3d& ucs);
  void takeBack();

 private:
  bool isShown_ = false;
};
