// Wipeouts that hide what is below a block reference. They follow its outline and are erased with it. This object is
// stored in the extension dictionary of the reference and is a persistent reactor of the reference and all its
// wipeouts.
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
  // Detaches wipeouts that don't match the outline of the reference: whatever the file says, they hide something else.
  // Reports how many they are.
  void detachForeignWipeouts();

  void followUp() override;
  // Copies in the same drawing have no wipeouts.
  bool isClonedWithOwner(bool toOtherDrawing) const override { return toOtherDrawing; }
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
  bool haveMasksChangedAlone() const;  // in the current command
  void detach();
  std::vector<OdGePoint3dArray> outline() const;  // current outline

  OdDbObjectIdArray wipeouts_;  // in the order of the loops
  OdDbObjectId reference_;
  bool followsOutline_ = false;  // otherwise they have the shape of the contents' bounding box
};

// Callback, set by the command module: the outline of a reference as loops in WCS. Without it the wipeouts aren't
// updated.
extern std::vector<OdGePoint3dArray> (*loopsAround)(OdDbObjectId reference);
// Replaces the existing wipeouts of the reference.
void attachBlockBreakData(OdDbObjectId reference, const OdDbObjectIdArray& wipeouts, bool followsOutline);
// The reference that the wipeout belongs to; null if there is none.
OdDbObjectId blockAbove(const OdDbWipeout& wipeout);
// Transform from the wipeout's coordinates to where the current viewport shows the block reference, whose annotation
// scale may differ.
OdGeMatrix3d toShownBlock(const OdDbWipeout& wipeout, const OdGiContext* viewport);
