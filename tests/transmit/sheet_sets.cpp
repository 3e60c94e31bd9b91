// Sends the sheets of a sheet set that another module provides.
#include "app/command.h"
#include "core/path.h"
#include "core/temporary_folder.h"
#include "core/write_file.h"
#include "packages/archive.h"
#include "services/host_services.h"
#include "services/module_interfaces.h"
#include "tests/editor/command_line.h"
#include "transmit/setup.h"
#include "windows/dialog_script.h"

namespace {

template <class Base>
struct Component : Base {
  OdString title;
  const CSheetSetComponent* above = nullptr;
  OdString name() const override { return title; }
  const CSheetSetComponent* parent() const override { return above; }
};
struct Sheet : Component<CSheet> {
  // Keeps only the address of the parent, which must therefore live as long as the sheet.
  Sheet(const wchar_t* name, const OdString& path, const CSheetSetComponent& within) : path(path) {
    title = name;
    above = &within;
  }
  OdString path;
  OdString drawing() const override { return path; }
  OdString layout() const override { return L"Layout1"; }
};
// The list stays empty because the sheets of this subset are handed out by the set as a whole.
// They belong here only through their parent pointer.
struct Subset : Component<CSubset> {
  std::vector<const CSheet*> sheets() const override { return {}; }
};

// The fixture is the manager and its one sheet set at the same time, which is why it can hand out
// itself as the open and current set. Two of its sheets share plan.dxf, and lost.dxf is never
// written, so a drawing used twice and a missing one are both covered.
struct SheetSets : CommandLine, CSheetSetMgr, Component<CSheetSet> {
  // Comes before the sheets because their paths are made from it through at(), and members are
  // built in the order in which they are declared.
  const TemporaryFolder folder{L"sheets"};
  OdString at(const wchar_t* name) const { return joinPath(folder.path(), name); }
  Subset structure;
  const Sheet ground{L"Ground floor", at(L"plan.dxf"), *this}, upper{L"Upper floor", at(L"plan.dxf"), *this},
      beams{L"Beams", at(L"beams.dxf"), structure}, lost{L"Lost", at(L"lost.dxf"), structure};

  SheetSets() {
    // The manager is registered under its name before a test body runs, and the destructor removes
    // it so that no pointer to a dead fixture stays behind.
    CLmSystem::instance().registerInterface(L"CSheetSetMgr", static_cast<CSheetSetMgr*>(this));
    Component<CSheetSet>::title = L"House";
    structure.title = L"Structure";
    structure.above = static_cast<const CSheetSet*>(this);
    const std::string drawing = "0\nSECTION\n2\nENTITIES\n0\nPOINT\n10\n1\n0\nENDSEC\n0\nEOF\n";
    for (const wchar_t* name : {L"plan.dxf", L"beams.dxf", L"sheet.dwt"}) EXPECT_TRUE(writeFile(at(name), drawing));
    // The package must hold what writeCopy produces. This text would give away a plain copy of the
    // data file.
    EXPECT_TRUE(writeFile(dataFile(), "the original"));
    EXPECT_TRUE(writeFile(at(L"current.dxf"), drawing));
    document->database()->setFilename(at(L"current.dxf"));
    transmittalSetups().names();
    TransmittalSetup setup;
    // Overwriting keeps the package's name fixed, and inPackage counts on that name.
    setup.fileAction = TransmittalSetup::kOverwrite;
    transmittalSetups().write(setup);
  }
  ~SheetSets() override { CLmSystem::instance().removeInterface(L"CSheetSetMgr"); }

  OdString dataFile() const override { return at(L"house.dst"); }
  std::vector<const CSheet*> sheets() const override { return {&ground, &upper, &beams, &lost}; }
  std::vector<OdString> templates() const override { return {at(L"sheet.dwt")}; }
  std::vector<OdString> supportFiles() const override { return {}; }
  // Writes the map itself as text, so that a test can read from the package which place each file
  // was given. A std::map is sorted by its keys, which makes the order of the entries predictable.
  bool writeCopy(const OdString& path, const std::map<OdString, OdString>& files) const override {
    std::string text;
    for (const auto& [old, stored] : files) text += utf8(fileName(old) + L"=" + stored + L" ");
    return writeFile(path, text);
  }
  // Knows one data file and answers null for any other path.
  const CSheetSet* open(const OdString& path) override { return isSamePath(path, dataFile()) ? this : nullptr; }
  std::vector<const CSheetSet*> openSets() const override { return {this}; }
  const CSheetSet* current() const override { return this; }
  std::vector<const CSheetSetComponent*> selectedItems() const override { return {&beams}; }

  // Gets the service by its registered name instead of its type. The cast to a reference throws if
  // the object lacks the interface. This member owns the object that the next one refers to, so it
  // has to be declared first.
  const std::unique_ptr<CLmUnknown> made = findRegistered<Maker<CLmUnknown>>("CKvEtransmitSeviceImp")();
  IKvEtransmitService& service = dynamic_cast<IKvEtransmitService&>(*made);
  // The answer is "none" both if the package can't be opened and if the file isn't in it.
  OdString inPackage(const wchar_t* name) const {
    Archive archive;
    std::string bytes;
    return archive.open(at(L"house-Standard.zip")) && archive.read(name, bytes) ? fromUtf8(bytes) : OdString(L"none");
  }
};

TEST_F(SheetSets, AreSentWithTheirDataFileAndReport) {
  const SheetSetTransmittalRequest request{dataFile(), {beams.path, ground.path, upper.path, lost.path}};
  queueWindowLines({L"show 5402", L"tick 5402 \"beams.dxf\" off", L"tick 5402 \"beams.dxf\" on", L"ok"});
  EXPECT_TRUE(service.transmitSheetSet(&request));
  EXPECT_TRUE(wasShown(L"Structure")) << utf8(shown);
  // plan.dxf stands here once although two sheets use it, and lost.dxf is left out. The template
  // comes from the set, as the request doesn't name it.
  EXPECT_EQ(inPackage(L"house.dst"),
            L"beams.dxf=.\\beams.dxf house.dst=.\\house.dst plan.dxf=.\\plan.dxf "
            L"sheet.dwt=.\\sheet.dwt ");
  // Unlike the data file, the report does mention the lost drawing, under the subset of its sheet.
  const OdString report = inPackage(L"house.txt");
  for (const wchar_t* text : {L"based on house.dst", L"Drawings:\r\n\tplan.dxf\r\n",
                              L"Subset: Structure\r\n\tbeams.dxf\r\n\tlost.dxf (sheet drawing file missing)\r\n"})
    EXPECT_NE(report.find(text), report.npos) << utf8(text) << "\n" << utf8(report);
}

// The set is called House, so "attic" fits none. The command says so and still goes on to make a
// package from the selection, which is the sheet Beams alone.
TEST_F(SheetSets, SendSelectedSheetsFromTheCommandLine) {
  document->input().type(L"Sheet\nattic\n\n\nCreate\n");
  runCommandObject("CKvSubEtransmitCmd");
  EXPECT_TRUE(wasShown(L"Sheet set \"attic\" is not open.")) << utf8(shown);
  EXPECT_NE(inPackage(L"beams.dxf"), L"none") << utf8(shown);
  EXPECT_EQ(inPackage(L"plan.dxf"), L"none");
}

TEST_F(SheetSets, ImportSetups) {
  queueWindowLines({L"press Import", L"enter \"File name\" " + fromUtf8(nativePath(dataFile())), L"ok",
                    L"tick 52857 0 on", L"ok", L"press Close"});
  EXPECT_TRUE(service.showTransmittalSetups(dataFile()));
  TransmittalSetup copy;
  // The imported setup arrives under a name of its own.
  EXPECT_TRUE(transmittalSetups().read(L"Copy of STANDARD", copy)) << utf8(shown);
  EXPECT_EQ(copy.folder, folderOf(dataFile()));
}

}  // namespace
