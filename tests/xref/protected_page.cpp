#include "../editor/command_line.h"
#include "core/path.h"
#include "core/write_file.h"
#include "database/dictionary.h"
#include "editor/current_space.h"
#include "images/underlay_definition.h"
#include "images/underlay_reference.h"
#include "windows/dialog_script.h"
#include "xref/reference_changes.h"
#include "xref/reference_tree.h"

using References = CommandLine;

// As after opening a drawing whose page was attached in another session.
TEST_F(References, ReloadAsksForThePasswordOfAPage) {
  const OdString file = joinPath(temporaryFolder(), L"protected.pdf");
  ASSERT_TRUE(copyFile(visiblePath("tests/underlay/attach/secret.pdf"), file));
  OdDbDatabase& drawing = *document->database();
  auto definition = std::make_unique<OdDbPdfDefinition>();
  definition->setSourceFileName(file);
  definition->setItemName(L"1");
  auto page = std::make_unique<OdDbPdfReference>();
  page->setDefinitionId(open<OdDbDictionary>(drawing.getDictionaryId(pdfDefinitionsKey, true), OdDb::kForWrite)
                            ->setAt(L"protected - 1", std::move(definition))
                            ->objectId());
  lmutads::postToDb(std::move(page));
  const auto tree = referenceTree(drawing);
  ASSERT_EQ(tree->children.size(), 1u);
  EXPECT_EQ(tree->children[0]->status, kUnreadable);
  EXPECT_NE(reloadReference(*tree->children[0], true), eOk) << "without an answer the dialog is cancelled";
  queueWindowLines({L"enter 60003 nonsense", L"ok", L"enter 60003 \"open sesame\"", L"ok"});
  EXPECT_EQ(reloadReference(*tree->children[0], true), eOk);
  EXPECT_EQ(referenceTree(drawing)->children[0]->status, kLoaded);
  removeFile(file);
}
