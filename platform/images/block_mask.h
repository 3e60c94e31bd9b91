// Wipeouts that hide what lies below a block reference. They follow its outline when it changes and go with it. This
// object hangs in the extension dictionary of the reference and stands among the persistent reactors of all of them.
#pragma once
#include "database/follow_up.h"
#include "database/object.h"
#include "geometry/matrix.h"
#include "geometry/point.h"

class OdGiContext;
class OdDbWipeout;

class CKvBlockBreakReactorData : public OdDbObject, public Follower {
  ODRX_CLASS(CKvBlockBreakReactorData, OdDbObject)
 public:
  static constexpr wchar_t kDictionaryKey[] = L"TARN_BLOCKBREAKDATA";

  void setData(OdDbObjectId reference, const OdDbObjectIdArray& wipeouts, bool followsOutline);
  // Those that don't have its outline hide something else, whatever a file says: a line tells how many they are.
  void leaveOthers();

  void followUp() override;
  bool isClonedAlong(bool toOtherDrawing) const override { return toOtherDrawing; }  // copies beside it hide nothing
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  void modified(const OdDbObject* notifier) override;
  void erased(const OdDbObject* notifier, bool erasing) override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  friend void attachBlockBreakData(OdDbObjectId, const OdDbObjectIdArray&, bool);
  friend OdDbObjectId blockAbove(const OdDbWipeout& wipeout);
  bool haveMasksChangedAlone() const;  // in this command
  void detach();
  std::vector<OdGePoint3dArray> outline() const;  // as it is now

  OdDbObjectIdArray wipeouts_;  // in the order of the loops
  OdDbObjectId reference_;
  bool followsOutline_ = false;  // else the box of the block's contents
};

// The loops around a reference, WCS. The command module finds them; without it the wipeouts stay as they are.
extern std::vector<OdGePoint3dArray> (*loopsAround)(OdDbObjectId reference);
// Instead of the wipeouts that the reference may have.
void attachBlockBreakData(OdDbObjectId reference, const OdDbObjectIdArray& wipeouts, bool followsOutline);
OdDbObjectId blockAbove(const OdDbWipeout& wipeout);  // null: it hides what lies below something else
// From where a wipeout lies to where the viewport that is drawn shows the block above it.
OdGeMatrix3d toShownBlock(const OdDbWipeout& wipeout, const OdGiContext* viewport);
