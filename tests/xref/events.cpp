#include "../editor/command_line.h"
#include "core/path.h"
#include "database/database.h"
#include "database/external_references.h"
#include "database/filer.h"
#include "database/symbol_tables.h"
#include "services/reference_events.h"
#include "xref/attach_reference.h"

class ReferenceEvents : public CommandLine, public XrefEventReactor {
 protected:
  ReferenceEvents() { odedEditor()->addReactor(this); }
  ~ReferenceEvents() override { odedEditor()->removeReactor(this); }
  void xrefSubcommandBindItem(OdDbDatabase*, int, OdDbObjectId block) override { blocks.append(block); }
  void beginRestore(OdDbDatabase*, const OdString& path) override { restored += path; }
  void endRestore(OdDbDatabase*) override { restored += L" done"; }
  OdDbObjectIdArray blocks;
  OdString restored;
};

TEST_F(ReferenceEvents, TellWhichReferenceWasAttached) {
  const OdString file = withExtension(makeTemporaryFile(L"reference"), L".dxf");
  ASSERT_EQ(OdDbDatabase().dxfOut(file, 16, OdDb::k2018), eOk);
  for (int i = 0; i < 2; ++i) {
    command(L"ATTACH", 0, [&] { attachReferenceRequest({.name = L"Site", .path = file}); });
    type(L"ATTACH\n");
    runAll();
  }
  EXPECT_EQ(blocks, (OdDbObjectIdArray{document->database()->getBlockTable()->getAt(L"Site")}))
      << "only when it is new";
  EXPECT_EQ(restored, L"");
  OdDbXRefMan::unload(blocks.front());
  type(L"ATTACH\n");
  runAll();
  EXPECT_EQ(restored, file + L" done");
  removeFile(file);
}
