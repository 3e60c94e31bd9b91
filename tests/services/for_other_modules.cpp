// What other modules and scripts call although nothing here does, misspelt names included. This file only has to
// compile: it fails once one of the names is missing. Declare new entry points here, too.
#include "core/registry_key.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/entity_lists.h"
#include "database/layout.h"
#include "database/styles/view_records.h"
#include "database/symbol_names.h"
#include "draw/rectangle.h"
#include "edit/exported_elevation.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/selection.h"
#include "editor/views.h"
#include "entities/curve.h"
#include "entities/curve_geometry.h"
#include "entities/polyline_view.h"
#include "entities/spline.h"
#include "geometry/general_matrix.h"
#include "geometry/hatch_builder.h"
#include "geometry/measure.h"
#include "geometry/point.h"
#include "graphics/text_style.h"
#include "layer/layer_command.h"
#include "layer/laymrg.h"
#include "layerstate/exported_commands.h"
#include "layerstate/layer_previous.h"
#include "modify/exported_transforms.h"
#include "services/block_definitions.h"
#include "services/dynamic_property.h"
#include "services/module_interfaces.h"
#include "services/reference_events.h"
#include "solids/solid3d.h"
#include "text/exported_background.h"
#include "text/exported_find_editor.h"
#include "trim/trim_command.h"
#include "windows/data_exchange.h"
#include "windows/host_dialog.h"
#include "windows/item_combo_box.h"
#include "windows/message_loop.h"

extern "C" int openDWGfile(const OdString& path);  // has no header
[[maybe_unused]] static const auto opensDrawings = &openDWGfile;

namespace functions {

// Geometry and entities
using lmutads::findColsestPnt, lmutads::isOnSamePlane, lmutads::kvDbCurve2kvGeCurveForTTR, lmutads::ray2RayTTR;
using lmutads::findRealLowestBit, ::geCalculateNormal;
// Drawing
using ::fireBeginRestore, ::fireEndRestore, ::fireXrefBindItem;
using ::GetCurrentValueData, ::SetCurrentValueData;
using ::kvdbEntNext, ::kvdbSNValid, ::kvdbTblSearch;
// Windows and editor
using ::DDX_CBIndex, ::DDX_CBString, ::DragDetect;
using ::kvdbEcs2Ucs, ::kvedSetCurrentView, ::kvedTrans;
using lmutads::isKindOfEntitys, lmutads::isLayerFrozened, lmutads::pickEntitys, lmutads::updateObjReactors;
// Commands
using ::extrimEx, ::procCopyM, ::procForChangez, ::procNCopy, ::procTCYD;
using ::getFindCmdSetVaule, ::getMergeDstLayer, ::layerpGroup;
using ::kvStartLayerStateCmd, ::kvStartLayerStateSaveCmd, ::kvStartSubLayerCmd;
using ::mocoroCopy, ::mocoroMove, ::mocoroRotate, ::mocoroScale;

}  // namespace functions

namespace classes {

using ::BlockDefinitionHelper, ::CPrintDriverMatrix, ::CUCS33, ::KvRegistry, ::XrefEventReactor;
using ::CBackground, ::CKvFindCmdTextEditor, ::FindCmdSetVauleImpl, ::KvDbTextEditor;
using ::CLmDimAssoc, ::CLmEditInteractive, ::CLmExpressionAnalyser, ::CLmTableService, ::CLmTcBlockManager,
    ::CLmTextStyle, ::CLmXrefSerivce, ::IKvEtransmitService;

}  // namespace classes

namespace members {

struct Vector : OdGeVector3d {
  using OdGeVector3d::angleOnPlane;
};
struct HatchBuilder : OdGeHatchBuilder {
  using OdGeHatchBuilder::addCirArc, OdGeHatchBuilder::addCircle, OdGeHatchBuilder::addEllipArc,
      OdGeHatchBuilder::addNurb, OdGeHatchBuilder::addRay;
};
struct TextStyle : OdGiTextStyle {
  using OdGiTextStyle::isShxFont, OdGiTextStyle::loadStyleRec;
};
struct Database : OdDbDatabase {
  using OdDbDatabase::dxfIn, OdDbDatabase::dxfOut, OdDbDatabase::loadLineTypeFile;
};
struct BlockRecord : OdDbBlockTableRecord {
  using OdDbBlockTableRecord::removeOdDbEntity;
};
struct Layout : OdDbLayout {
  using OdDbLayout::getPlotOrigin, OdDbLayout::getPlotPaperMargins;
};
struct View : OdDbAbstractViewTableRecord {
  using Base = OdDbAbstractViewTableRecord;
  using Base::setBackClipDistance, Base::setCenterPoint, Base::setFrontClipDistance, Base::setHeight,
      Base::setLensLength, Base::setPerspectiveEnabled, Base::setTarget, Base::setUcs, Base::setUcsToWorld,
      Base::setViewDirection, Base::setViewTwist, Base::setVisualStyle, Base::setWidth;
};
struct Dialog : CKvUiCmdDialog {
  using CKvUiCmdDialog::RegisterHotKey, CKvUiCmdDialog::setControlLayout, CKvUiCmdDialog::setDialogLayout;
};
struct ComboBox : CKvUiMRUComboBox {
  using CKvUiMRUComboBox::forceSelectOther;
};
struct PolylineView : KvedPolyLine {
  using KvedPolyLine::GetPolylineVert;
};
struct Curve : OdDbCurve {
  using OdDbCurve::getOffsetCurves;
};
struct Spline : OdDbSpline {
  using OdDbSpline::getNurbsData;
};
struct Solid : OdDb3dSolid {
  using OdDb3dSolid::getSection;
};
struct Selection : RxSelectSet {
  using RxSelectSet::getEntitySubPaths;
};

}  // namespace members
